import { getAttachmentById } from '../db/attachmentRows';
import { deleteKeptTake, type KeptTake, loadKeptTakes } from '../db/keptTakes';
import { device } from '../platform/device';
import { notesSeam } from '../seams/notes';
import { getStore } from '../store/access';
import { findLiveTask } from '../store/rowReveal';
import { draftOf } from '../store/sessionSelectors';
import { setItem } from '../store/sessionSlice';
import { videoFinalPath } from './attachmentFiles';
import { type CameraTarget, handOver, type ReadyShot } from './cameraHandOver';
import { takePath } from './keptTakes';
import { deriveNoteAttachmentId } from './noteMediaMeta';
import { isFromThisRun, noteOwnAttachment } from './ownRun';

/**
 * The id of the task or draft that gets the photos and videos taken for draft `id`: the task that the draft has become,
 * otherwise the current draft, otherwise a new one. Draft `id` is gone if it had no text when the app ended.
 */
function draftFor(id: string): string {
  const store = getStore();
  if (!store || findLiveTask(store.getState(), id)) return id;
  const draft = draftOf(store.getState().nonPersistent);
  if (draft?.id) return draft.id;
  store.dispatch(setItem({ type: 'draft', id }));
  return id;
}

function targetOf({ kind, id }: KeptTake['target']): CameraTarget {
  if (kind === 'note') return { kind, noteId: id, onCaptured: (items) => notesSeam.call.addTakes(id, items) };
  return { kind, id: kind === 'draft' ? draftFor(id) : id };
}

/** Null if the file is gone or already attached. `take` is then a leftover record, which the caller deletes. */
async function shotOf(take: KeptTake): Promise<ReadyShot | null> {
  const { id, kind, target, takenAt } = take;
  const path = takePath(take);
  const { fsExists, fsMoveFile } = device().utils;
  const isThere =
    (await fsExists(path)) ||
    // If the app ended while the video was being added to a note, its file is moved back to where it was first stored.
    (target.kind === 'note' && (await fsMoveFile(videoFinalPath(deriveNoteAttachmentId(id)), path)));
  if (!isThere || (await getAttachmentById(id))) return null;
  return { id, takeId: id, kind, path, pending: false, width: null, height: null, recordedAt: takenAt };
}

/** Finds photos and videos that an earlier run has stored but not attached, and adds them to their task or note. */
export async function recoverTakes(): Promise<void> {
  const visits = new Map<string, { target: KeptTake['target']; shots: ReadyShot[] }>();
  for (const take of await loadKeptTakes()) {
    const { id, target } = take;
    if (isFromThisRun(id)) continue;
    const shot = await shotOf(take);
    if (!shot) {
      await deleteKeptTake(id);
      continue;
    }
    // Otherwise the clean-up of leftover files would delete the shot's file.
    noteOwnAttachment(id);
    const visit = visits.get(target.id) ?? { target, shots: [] };
    visits.set(target.id, { target, shots: [...visit.shots, shot] });
  }
  for (const { target, shots } of visits.values()) await handOver(shots, targetOf(target), () => {});
}
