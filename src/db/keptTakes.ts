import type { PHOTO, VIDEO } from './attachmentKinds';
import { getDb } from './connection';
import { submitWrite } from './queue';

// Photos and videos from the camera that have not been attached to anything yet, one `feed_meta` entry each.

const PREFIX = 'take:';

export interface KeptTake {
  /** The name of the photo's or video's file, and the id that its attachment will get. */
  id: string;
  kind: typeof PHOTO | typeof VIDEO;
  /** What the photo or video will be attached to. */
  target: { kind: 'task' | 'draft' | 'note'; id: string };
  /** When the photo or video was taken, in epoch milliseconds. */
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

/** All photos and videos that are not attached yet, in the order in which they were taken. */
export async function loadKeptTakes(): Promise<KeptTake[]> {
  const { rows } = await getDb().run<{ value: string }>(
    `SELECT value FROM feed_meta WHERE key > '${PREFIX}' AND key < 'take;' ORDER BY json_extract(value, '$.takenAt')`,
  );
  return rows.map(({ value }) => JSON.parse(value));
}
