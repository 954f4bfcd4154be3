import { getAttachmentById } from '../db/attachmentRows';
import { deleteKeptTake, type KeptTake, loadKeptTakes } from '../db/keptTakes';
import { device } from '../platform/device';
import { notesSeam } from '../seams/notes';
import { getStore } from '../store/access';
import { findLiveTask } from '../store/rowReveal';
import { draftOf } from '../store/sessionSelectors';
import { setTempTaskProps } from '../store/sessionSlice';
import { videoFinalPath } from './attachmentFiles';
import { type CameraTarget, handOver, type ReadyShot } from './cameraHandOver';
import { takePath } from './keptTakes';
import { deriveNoteAttachmentId } from './noteMediaMeta';
import { isFromThisRun, noteOwnAttachment } from './ownRun';

/** The task or draft that gets the takes of draft `id`. A draft without text was not stored, so it is started again. */
function draftFor(id: string): string {
  const store = getStore();
  if (!store || findLiveTask(store.getState(), id)) return id;
  const draft = draftOf(store.getState().nonPersistent);
  if (draft?.id) return draft.id;
  store.dispatch(
    setTempTaskProps([
      { key: 'type', value: 'draft' },
      { key: 'id', value: id },
    ]),
  );
  return id;
}

function targetOf({ kind, id }: KeptTake['target']): CameraTarget {
  if (kind === 'note') return { kind, noteId: id, onCaptured: (items) => notesSeam.call.addTakes(id, items) };
  return { kind, id: kind === 'draft' ? draftFor(id) : id };
}

/** Null when the take was already added, because the app ended before forgetting it, or when its file is gone. */
async function shotOf(take: KeptTake): Promise<ReadyShot | null> {
  const { id, kind, target, takenAt } = take;
  const path = takePath(take);
  const { fsExists, fsMoveFile } = device().utils;
  const isThere =
    (await fsExists(path)) ||
    // The app may have ended while the video was being added to its note.
    (target.kind === 'note' && (await fsMoveFile(videoFinalPath(deriveNoteAttachmentId(id)), path)));
  if (!isThere || (await getAttachmentById(id))) return null;
  return { id, takeId: id, kind, path, pending: false, width: null, height: null, recordedAt: takenAt };
}

/** Adds the takes that an earlier run of the app left over to the tasks and notes that they were made for. */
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
    // Keeps the clean-up of leftovers from deleting its files.
    noteOwnAttachment(id);
    const visit = visits.get(target.id) ?? { target, shots: [] };
    visits.set(target.id, { target, shots: [...visit.shots, shot] });
  }
  for (const { target, shots } of visits.values()) await handOver(shots, targetOf(target), () => {});
}
