import type { Columns } from '../db/fullRow';
import { withDbTransaction } from '../db/queue';
import { keepInCopy } from '../db/refusedRows';
import type { DayEntity } from '../db/rowChanges';
import type { TolvoStore } from '../store/state';
import { tellEndedLists } from './refusals';
import { rehydrateFromDatabase } from './rehydrate';
import { schedulePush } from './syncEngine';

/**
 * Saves text that the user is still editing after they have lost the right to write in the row, which belongs to
 * somebody else. The text goes into a row of the user's own, with the id `copyId`.
 */
export async function keepOwnWords(
  store: TolvoStore,
  kind: DayEntity,
  { id, listId }: { id: string; listId?: string | null },
  copyId: string,
  words: Columns,
): Promise<void> {
  try {
    const { lists } = store.getState().lists;
    if (await withDbTransaction(() => keepInCopy(kind, id, copyId, words)))
      tellEndedLists(lists.filter((list) => list.id === listId).map(({ list }) => list));
    await rehydrateFromDatabase(store);
    schedulePush();
  } catch (error) {
    console.error('[ownWords] words not kept', error);
  }
}
