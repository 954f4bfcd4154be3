import { useEffect, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { useWindowDimensions } from 'react-native';
import { useSelector } from 'react-redux';
import { useUserResolver } from '../sharing/userResolver';
import { getState } from '../store/access';
import type { RootState } from '../store/state';
import { useTheme } from '../ui/useTheme';
import { useTimeZone } from '../ui/useTimeZone';
import { showsTrailingBadge, showsTrailingFill } from './carriedOver';
import { rowKind } from './dayListModel';
import type { DayRow } from './dayRow';
import { openRowAttachment } from './openRowAttachment';
import { followRowAttachments, listRowAttachments, rowThumbOf } from './rowAttachments';
import { rowEnvFor } from './rowEnv';
import type { RowEnv } from './rowFragments';
import type { Rect } from './rowGeometry';
import { rowPaletteFor } from './rowPalette';
import type { RowRange } from './rowWindow';
import type { RowSettingInputs } from './useRowSetting';

// What both kinds of day list, the native view and the recycling list, read from the app.

/** The rows that are taken to be in view until the list reports the real ones. */
const FIRST_RANGE: RowRange = { first: 0, last: 12 };
/** Attachments are fetched for this many more rows above and below those in view. */
const LISTING_MARGIN = 4;

/** The environment with which the rows of all pages are formatted: language, day, theme, lists and rights. */
export function useRowEnv(): RowEnv {
  const { i18n } = useTranslation();
  return rowEnvFor({
    // `useTranslation` returns another `t` on every page. With it, each page would need an environment of its own.
    t: i18n.t as RowEnv['t'],
    language: i18n.language,
    todayDate: useSelector((state: RootState) => state.app.todayDate),
    timeZone: useTimeZone(),
    theme: useTheme(),
    lists: useSelector((state: RootState) => state.lists.lists),
    roleByResourceId: useSelector((state: RootState) => state.sharing.roleByResourceId),
    sharedWithMe: useSelector((state: RootState) => state.sharing.sharedWithMe),
    userOf: useUserResolver(),
  });
}

export function useLookInputs(dragEnabled: boolean): Omit<RowSettingInputs, 'active'> {
  return {
    dragEnabled,
    trailingBadge: useSelector((state: RootState) => showsTrailingBadge(state.settings)),
    trailingFill: useSelector((state: RootState) => showsTrailingFill(state.settings)),
    fontScale: useWindowDimensions().fontScale,
    palette: rowPaletteFor(useTheme()),
  };
}

/**
 * Fetches the attachments of the tasks in view. The list calls the returned function when other rows come into view.
 */
export function useAttachmentsInView(rows: readonly DayRow[], isActive: boolean): (range: RowRange) => void {
  const range = useRef(FIRST_RANGE);
  const latest = useRef(rows);
  const [listInView] = useState(() => () => {
    const { first, last } = range.current;
    if (first < 0) return;
    const near = latest.current.slice(Math.max(0, first - LISTING_MARGIN), last + LISTING_MARGIN + 1);
    listRowAttachments(near.filter((row) => rowKind(row) === 'task').map(({ id }) => id));
  });
  useEffect(() => {
    latest.current = rows;
    listInView();
  }, [listInView, rows]);
  // Only the shown page fetches again when attachments change on other devices. The pages beside it do so once they are
  // shown.
  useEffect(() => (isActive ? followRowAttachments(listInView) : undefined), [listInView, isActive]);

  const [onVisibleRange] = useState(() => (next: RowRange) => {
    range.current = next;
    listInView();
  });
  return onVisibleRange;
}

/** Opens the attachment that the chip of a task shows. */
export function openChip(taskId: string, box: Rect, pageColor: string) {
  const attachments = getState().attachments.byTaskId[taskId] ?? [];
  const shown = attachments.at(-1);
  openRowAttachment({ taskId, attachments, box, thumbUri: shown ? rowThumbOf(taskId, shown) : null, pageColor });
}
