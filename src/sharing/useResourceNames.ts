import { useTranslation } from 'react-i18next';
import { useSelector } from 'react-redux';
import { listDisplayName } from '../store/listNames';
import type { RootState } from '../store/state';

/** The names of lists and notes; empty for those that are not on this phone. */
export function useResourceNames() {
  const { t } = useTranslation();
  const lists = useSelector((state: RootState) => state.lists.lists);
  const notes = useSelector((state: RootState) => state.notes.notes);
  return {
    listName: (listId: string) =>
      listDisplayName(
        lists.find(({ id }) => id === listId),
        t,
      ),
    noteTitle: (noteId: string) =>
      Object.values(notes)
        .flatMap((day) => day ?? [])
        .find(({ id }) => id === noteId)
        ?.title?.trim() ?? '',
  };
}
