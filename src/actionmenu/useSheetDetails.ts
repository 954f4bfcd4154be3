import { useMemo } from 'react';
import { useTranslation } from 'react-i18next';
import { shallowEqual, useSelector } from 'react-redux';
import { countAttached } from '../attachments/attachedText';
import { selectAttachmentsForTask } from '../attachments/attachmentsSlice';
import { normalizeAssigneeIds } from '../db/assignees';
import { displayLabel } from '../sharing/people';
import { useUserResolver } from '../sharing/userResolver';
import { listDisplayName } from '../store/listNames';
import type { TempTask } from '../store/sessionSlice';
import { selectIsItemShared } from '../store/sharingRights';
import type { RootState } from '../store/state';
import { formatDetailDay, formatDetailStamp, type SheetDetail, sheetDetailRows } from './sheetDetails';
import { useMenuRoomShows } from './useMenuRoom';

/** The item without its texts. These are not among the details, and would cause a render at every key press. */
function selectItem({ nonPersistent }: RootState): TempTask {
  const { text: _text, title: _title, label: _label, body: _body, bodyCrdt: _crdt, ...item } = nonPersistent.tempTask;
  return item;
}

/** The edited row's details. People and files are left out while the strips above the composer show them. */
export function useSheetDetails(): SheetDetail[] {
  const { t, i18n } = useTranslation();
  const item = useSelector(selectItem, shallowEqual);
  const todayString = useSelector((state: RootState) => state.app.todayDate);
  const list = useSelector((state: RootState) => state.lists.lists.find(({ id }) => id === item.listId));
  const shared = useSelector((state: RootState) => selectIsItemShared(state, state.nonPersistent.tempTask));
  const selfUserId = useSelector((state: RootState) => state.auth.user?.id);
  const files = useSelector((state: RootState) => selectAttachmentsForTask(state, item.id ?? ''));
  const resolve = useUserResolver();
  const peopleShow = useMenuRoomShows('people');
  const filesShow = useMenuRoomShows('photos');

  return useMemo(() => {
    const { language } = i18n;
    const assigneeName = (id: string) => {
      const person = resolve(id);
      if (person?.isSelf) return t('assign.me');
      return (person && displayLabel(person)) || t('assign.unknownPerson');
    };
    return sheetDetailRows(item, {
      todayString,
      shared,
      selfUserId,
      t,
      listName: list && listDisplayName(list, t as never),
      nameOf: (id) => {
        const person = resolve(id);
        return person && !person.isSelf ? displayLabel(person) : null;
      },
      formatStamp: (ms) => formatDetailStamp(ms, language),
      formatDay: (day) => formatDetailDay(day, language),
      assigneeNames: peopleShow ? null : normalizeAssigneeIds(item.assigneeUserIds).map(assigneeName),
      attachments: filesShow ? null : countAttached(files),
    });
  }, [item, todayString, list, shared, selfUserId, files, resolve, peopleShow, filesShow, t, i18n]);
}
