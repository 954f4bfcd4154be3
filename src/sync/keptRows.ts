import { getDb } from '../db/connection';
import { tableOf } from '../db/loggedUpdate';
import { healOrphanListId } from '../db/referenceRepairs';
import i18n from '../i18n/i18n';
import { toast } from '../ui/toast';
import type { SyncRefusal } from './syncApi';

const RIGHT_ENDED = ['READ_ONLY', 'NOT_SHARED'];

/** The name of the list that a row lies in. Null when it lies in none: then nothing is gained by taking it out. */
async function listNameOf({ entityType, entityId }: SyncRefusal): Promise<string | null> {
  if (entityType !== 'task' && entityType !== 'note' && entityType !== 'bookmark') return null;
  const { rows } = await getDb().run(
    `SELECT list FROM ${tableOf(entityType)} AS item JOIN lists ON lists.id = item.listId WHERE item.id = ?`,
    [entityId],
  );
  return rows[0]?.list ?? null;
}

/**
 * What was written in somebody's list before the right to write there ended, and arrived too late, stays with its author:
 * it leaves the list and is sent again. `refused` are new rows; gives back the ids of those that stay.
 */
export async function keepRowsOfEndedRights(refused: readonly SyncRefusal[]): Promise<ReadonlySet<string>> {
  const lists = new Set<string>();
  const kept = new Set<string>();
  for (const refusal of refused) {
    const { code, entityType, entityId } = refusal;
    const list = RIGHT_ENDED.includes(code) ? await listNameOf(refusal) : null;
    if (list === null || !(await healOrphanListId(entityType, entityId, 'insert'))) continue;
    kept.add(entityId);
    lists.add(list);
  }
  for (const list of lists)
    toast.info(i18n.t('sharing.keptWithoutListTitle', { list }), { message: i18n.t('sharing.keptWithoutListBody') });
  return kept;
}
