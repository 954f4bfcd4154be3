import { isVideo } from '../db/attachmentKinds';
import { deleteKeptTake, type KeptTake, putKeptTake } from '../db/keptTakes';
import { newId } from '../lib/ids';
import { device } from '../platform/device';
import { ensureAttachmentDirs, pendingPath, pictureName, videoPendingPath } from './attachmentFiles';
import type { CameraTarget } from './cameraHandOver';
import type { CameraShot } from './cameraShots';
import { noteOwnAttachment } from './ownRun';

export const takePath = (take: Pick<KeptTake, 'id' | 'kind'>): string =>
  isVideo(take) ? videoPendingPath(take.id) : pendingPath(pictureName(take.id));

const ownerOf = (target: CameraTarget): KeptTake['target'] =>
  target.kind === 'note' ? { kind: 'note', id: target.noteId } : { kind: target.kind, id: target.id };

/**
 * Stores a new photo or video at once. If the app ends before the user has added or deleted it, the next start adds it
 * to the task or note that it was taken for. `path` has no "file://".
 */
export async function keepTake(
  { path, kind, recordedAt = Date.now() }: Pick<CameraShot, 'kind' | 'recordedAt'> & { path: string },
  target: CameraTarget,
): Promise<{ takeId?: string; path: string }> {
  const take = { id: newId(), kind, target: ownerOf(target), takenAt: recordedAt };
  noteOwnAttachment(take.id);
  const isMoved = await ensureAttachmentDirs()
    .then(() => device().utils.fsMoveFile(path, takePath(take)))
    .catch(() => false);
  // If the file could not be moved, the photo or video can still be added from where it is.
  if (!isMoved) return { path };
  await putKeptTake(take).catch((error) => console.warn('[keptTakes] only this page knows of a take', error));
  return { takeId: take.id, path: takePath(take) };
}

/** Call when a photo or video was added or deleted, so that the next start does not restore it. */
export function forgetTake({ takeId }: Pick<CameraShot, 'takeId'>): void {
  if (takeId) void deleteKeptTake(takeId);
}
