import { useSyncExternalStore } from 'react';
import { useSelector } from 'react-redux';
import { selectAttachmentsForTask } from '../attachments/attachmentsSlice';
import { peekAvatar, rowMediaVersion, subscribeRowMedia } from '../attachments/rowMedia';
import { useOverdueAge } from '../notifications/overdueClock';
import type { RootState } from '../store/state';
import { formatRow, type RowFragment } from './dayListModel';
import type { DayRow } from './dayRow';
import { rowThumbOf } from './rowAttachments';
import type { RowEnv } from './rowFragments';
import { useUnknownPeople } from './useDayListModel';

/** A record, and what is needed to draw it as a row. */
export interface ShownRow {
  item: DayRow;
  env: RowEnv;
  /** The row is new to the user. */
  nw?: unknown;
}

/** Formats the row for drawing, and does so again when its record, attachments or overdue time change. */
export function useRowFragment({ item, env, nw }: ShownRow): RowFragment {
  'use no memo';
  const attachments = useSelector((state: RootState) => selectAttachmentsForTask(state, item.id));
  const mediaVersion = useSyncExternalStore(subscribeRowMedia, rowMediaVersion, rowMediaVersion);
  useOverdueAge(item._kind === 'task' ? item : null, env.todayDate);
  const onUnknownAssignee = useUnknownPeople();
  return formatRow(item, env, {
    isNew: () => !!nw,
    attachmentsOf: () => attachments,
    thumbOf: rowThumbOf,
    avatarOf: peekAvatar,
    mediaVersion,
    onUnknownAssignee,
    nowMs: Date.now(),
  }).fragment;
}
