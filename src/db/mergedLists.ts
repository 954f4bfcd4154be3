import { logListChange } from './changeLog';
import { getDb } from './connection';
import { dedupDefaultLists } from './defaultLists';
import { submitWriter } from './queue';

export async function seededListIds(): Promise<string[]> {
  const { rows } = await getDb().run('SELECT id FROM lists WHERE isDefault = 1 AND deletedAt IS NULL');
  return rows.map(({ id }) => id);
}

/**
 * The lists that every phone starts with go to an account as the user's own once something lies in them. Where the
 * account has one of the same name, this folds the phone's into it. True when a list was folded.
 */
export async function foldMergedLists(ids: readonly string[]): Promise<boolean> {
  const folded = await submitWriter(async () => {
    const { rows } = await getDb().run(
      `UPDATE lists SET isDefault = 1
       WHERE id IN (SELECT value FROM json_each(?)) AND deletedAt IS NULL AND EXISTS (
         SELECT 1 FROM lists AS others
         WHERE others.id <> lists.id AND others.list = lists.list AND others.deletedAt IS NULL AND others.ownerId IS NULL)
       RETURNING id`,
      [JSON.stringify(ids)],
    );
    return rows;
  });
  if (!folded?.length) return false;
  await dedupDefaultLists();
  for (const { id } of folded) logListChange('delete', id);
  return true;
}
