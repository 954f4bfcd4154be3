import type { PHOTO, VIDEO } from './attachmentKinds';
import { getDb } from './connection';
import { submitWrite } from './queue';

// What the camera has taken and nobody was given yet, one entry for each take, among the small values by key.

const PREFIX = 'take:';

export interface KeptTake {
  /** Its file has this name among those that wait, and its attachment will have this id. */
  id: string;
  kind: typeof PHOTO | typeof VIDEO;
  /** For whom it was taken. */
  target: { kind: 'task' | 'draft' | 'note'; id: string };
  /** Epoch milliseconds. */
  takenAt: number;
}

export async function putKeptTake(take: KeptTake): Promise<void> {
  await submitWrite('INSERT OR REPLACE INTO feed_meta (key, value) VALUES (?, ?)', [
    PREFIX + take.id,
    JSON.stringify(take),
  ]);
}

export async function deleteKeptTake(id: string): Promise<void> {
  await submitWrite('DELETE FROM feed_meta WHERE key = ?', [PREFIX + id]);
}

/** In the order in which they were taken. */
export async function loadKeptTakes(): Promise<KeptTake[]> {
  const { rows } = await getDb().run<{ value: string }>(
    `SELECT value FROM feed_meta WHERE key > '${PREFIX}' AND key < 'take;' ORDER BY json_extract(value, '$.takenAt')`,
  );
  return rows.map(({ value }) => JSON.parse(value));
}
