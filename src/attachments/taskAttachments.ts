import { FILE, PHOTO, VIDEO } from '../db/attachmentKinds';
import { bringBackTask } from '../db/attachmentOwners';
import {
  getAttachmentById,
  getNextAttachmentSortOrder,
  insertAttachmentPending,
  insertFileAttachmentReady,
  updateAttachmentFailed,
  updateAttachmentReady,
} from '../db/attachmentRows';
import { getCurrentDateTimeString } from '../lib/dates';
import { newId } from '../lib/ids';
import { NO_ANSWER } from '../lib/inTime';
import { device } from '../platform/device';
import { syncSeam } from '../seams/sync';
import { getStore } from '../store/access';
import { findLiveTask } from '../store/rowReveal';
import { rehydrateFromDatabase } from '../sync/rehydrate';
import {
  checkFileSize,
  ensureAttachmentDirs,
  fileUri,
  moveFile,
  originThumbPath,
  pendingPath,
  photoPath,
  pictureName,
  posixPath,
  storedFileName,
  videoFinalPath,
  videoName,
  videoPendingPath,
} from './attachmentFiles';
import { type AttachmentRecord, removeAttachmentPlaceholder } from './attachmentsSlice';
import { awaitingRoom, awaitsRoom } from './awaitedRoom';
import { becomesPhoto, type ClipboardMediaItem, UNKNOWN_MIME } from './clipboardMedia';
import { noteOwnAttachment, notePreparing } from './ownRun';
import { compressFromPending, makeSquareThumb, type ReadyMeta, using } from './photoFiles';
import { pickDocuments, pickPhotoFile } from './pickedFiles';
import { VIDEO_MIME, videoFileName } from './videoLimits';
import { makeVideoPoster, NO_POSTER } from './videoPoster';

// Turns photos, videos and files into attachments of a task. Photos and videos are staged first: a placeholder can be
// shown at once, and if the app ends halfway, its next start finishes the work. Callers update the store. A `taskId`
// may also be the id of a draft.

/** Called with the placeholder before the slow work begins. */
type OnStaged = (placeholder: AttachmentRecord) => void;

type Staged = Pick<AttachmentRecord, 'id' | 'taskId' | 'sortOrder'>;

/** Restores the task if others deleted it while the user was choosing or taking the picture. */
async function keepTask(taskId: string): Promise<void> {
  const store = getStore();
  if (!store || findLiveTask(store.getState(), taskId) || !(await bringBackTask(taskId))) return;
  syncSeam.call.schedulePush();
  await rehydrateFromDatabase(store);
}

async function beginFor(taskId: string, id = newId()): Promise<Staged> {
  await keepTask(taskId);
  noteOwnAttachment(id);
  return { id, taskId, sortOrder: await getNextAttachmentSortOrder(taskId) };
}

const NO_FACTS = {
  originalName: null,
  fileName: null,
  thumbName: null,
  originThumbName: null,
  mimeType: null,
  width: null,
  height: null,
  fileSize: null,
};

function recordOf(
  staged: Staged,
  fields: Pick<AttachmentRecord, 'kind' | 'status'> & Partial<AttachmentRecord>,
  at = getCurrentDateTimeString(),
): AttachmentRecord {
  return { ...staged, ...NO_FACTS, createdDate: at, updatedDate: at, ...fields };
}

/**
 * Runs the last step of attaching a file. If the device was too slow or out of storage, the step is repeated later. Any
 * other failure marks the attachment as failed for good.
 */
async function finishing<T>(what: string, id: string, work: () => Promise<T>): Promise<T> {
  const running = work();
  notePreparing(running);
  try {
    return await running;
  } catch (error) {
    console.error(`[attachmentStorage]${what} failed`, error);
    const reason = awaitingRoom(error, id);
    if (!awaitsRoom(reason) && (error as { code?: unknown } | null)?.code !== NO_ANSWER)
      await updateAttachmentFailed(id);
    throw reason;
  }
}

/** If the attachment now belongs to a copy of its task, removes the old task's placeholder and reloads the store. */
async function followToTask({ id, taskId, sortOrder }: Staged): Promise<Staged> {
  const row = await getAttachmentById(id);
  const store = getStore();
  if (!store || !row || row.taskId === taskId) return { id, taskId, sortOrder };
  store.dispatch(removeAttachmentPlaceholder({ id, ownerId: taskId }));
  await rehydrateFromDatabase(store);
  return { id, taskId: row.taskId, sortOrder };
}

// Photos

interface Captured {
  /** Id for the attachment; a new one when left out. */
  id?: string;
  taskId: string;
  capturedPath: string;
}

export async function stageCapture({ id, taskId, capturedPath }: Captured): Promise<AttachmentRecord> {
  await ensureAttachmentDirs();
  const staged = await beginFor(taskId, id);
  const source = pendingPath(pictureName(staged.id));
  await moveFile(capturedPath, source, `[attachmentStorage] failed to move capture into _pending: ${capturedPath}`);
  await insertAttachmentPending(staged);
  return recordOf(staged, {
    kind: PHOTO,
    status: 'pending',
    mimeType: 'image/jpeg',
    previewUri: fileUri(source),
  });
}

async function makePhoto(id: string): Promise<ReadyMeta> {
  const meta = await compressFromPending(id);
  await updateAttachmentReady({ id, ...meta });
  await device().utils.fsDeleteFile(pendingPath(pictureName(id)));
  return meta;
}

export async function finishCapture(staged: Staged): Promise<AttachmentRecord> {
  const { id } = staged;
  const meta = await finishing('[finishCapture] compress', id, () => makePhoto(id));
  return recordOf(await followToTask(staged), { kind: PHOTO, status: 'ready', ...meta });
}

export async function commitCapture(capture: Captured & { onStaged?: OnStaged }): Promise<AttachmentRecord> {
  const placeholder = await stageCapture(capture);
  capture.onStaged?.(placeholder);
  return finishCapture(placeholder);
}

/** Finishes a photo that an earlier run of the app has staged. */
export function resumeCapture(id: string): Promise<{ ok: true; meta: ReadyMeta } | { ok: false }> {
  return finishing('[resumeCapture]', id, () => makePhoto(id)).then(
    (meta) => ({ ok: true, meta }),
    () => ({ ok: false }),
  );
}

export async function pickAndCommitGalleryImage(of: {
  taskId: string;
  onStaged?: OnStaged;
}): Promise<AttachmentRecord | null> {
  const photo = await pickPhotoFile();
  return photo && commitMedium({ ...of, ...photo });
}

// Videos

export interface CapturedVideo extends Captured {
  posterPath?: string | null;
  durationMs?: number | null;
  width?: number | null;
  height?: number | null;
  /** Epoch milliseconds. */
  recordedAt?: number | null;
}

export async function stageVideo(take: CapturedVideo): Promise<AttachmentRecord> {
  const { taskId, capturedPath, posterPath, durationMs = null, width = null, height = null, recordedAt } = take;
  await ensureAttachmentDirs();
  const staged = await beginFor(taskId, take.id);
  const failure = `[attachmentStorage] failed to move take into _pending: ${capturedPath}`;
  await moveFile(capturedPath, videoPendingPath(staged.id), failure);

  const poster = pendingPath(pictureName(staged.id));
  const hasPoster = !!posterPath && (await device().utils.fsMoveFile(posterPath, poster));
  const originalName = videoFileName(recordedAt == null ? null : new Date(recordedAt));
  const facts = { kind: VIDEO, originalName, mimeType: VIDEO_MIME };
  await insertAttachmentPending({ ...staged, ...facts });
  const previewUri = hasPoster ? fileUri(poster) : null;
  return recordOf(staged, { ...facts, status: 'pending', width, height, durationMs, previewUri });
}

/** Moves the video to its final path, unless an earlier run of the app has already done so. */
async function takeToItsPlace(id: string): Promise<void> {
  const { fsExists } = device().utils;
  if (await fsExists(videoPendingPath(id)))
    await moveFile(videoPendingPath(id), videoFinalPath(id), 'could not move the take into attachments');
  else if (!(await fsExists(videoFinalPath(id)))) throw new Error('the take is gone');
}

/** Makes the video's poster and thumbnail. Returns their names and the video's width, height and length. */
async function lookAtVideo(id: string) {
  const originThumbName = pictureName(id);
  const poster = originThumbPath(originThumbName);
  const info = await makeVideoPoster(videoFinalPath(id), poster);
  if (!info) throw new Error('the take could not be read');
  if (info === NO_POSTER) return { thumbName: null, originThumbName: null, ...info };

  const thumbName = await using(device().pictures.load(poster), (picture) =>
    makeSquareThumb(picture, id, { enlarge: false }),
  );
  return { thumbName, originThumbName, ...info };
}

async function makeVideo(id: string, originalName: string) {
  await takeToItsPlace(id);
  const looks = await lookAtVideo(id);
  const fileSize = await device().utils.fsFileSize(videoFinalPath(id));
  const meta = { fileName: videoName(id), mimeType: VIDEO_MIME, fileSize, originalName, ...looks };
  await updateAttachmentReady({ id, ...meta });
  await device().utils.fsDeleteFile(pendingPath(pictureName(id)));
  return meta;
}

export async function finishVideo(
  of: Staged & Pick<Partial<AttachmentRecord>, 'originalName'>,
): Promise<AttachmentRecord> {
  const { id, originalName } = of;
  const meta = await finishing('[finishVideo]', id, () => makeVideo(id, originalName || videoFileName()));
  return recordOf(await followToTask(of), { kind: VIDEO, status: 'ready', ...meta });
}

// Files of any kind

interface FileToKeep extends Staged {
  fileName: string;
  originalName: string;
  mimeType: string;
}

async function fileFor(taskId: string, source: { names: Array<string | null | undefined>; type?: string | null }) {
  const staged = await beginFor(taskId);
  const fileName = storedFileName(staged.id, ...source.names);
  return { ...staged, fileName, originalName: source.names[0] || fileName, mimeType: source.type || UNKNOWN_MIME };
}

const fileStandIn = ({ id, taskId, sortOrder, originalName, mimeType }: FileToKeep, size: number | null | undefined) =>
  recordOf(
    { id, taskId, sortOrder },
    { kind: FILE, status: 'pending', originalName, mimeType, fileSize: size || null },
  );

async function keepFile(file: FileToKeep, path: string, size: number, failure: string): Promise<AttachmentRecord> {
  const { id, taskId, sortOrder, ...names } = file;
  await moveFile(path, photoPath(file.fileName), failure);
  const fileSize = (await device().utils.fsFileSize(photoPath(file.fileName))) ?? size;
  const createdDate = getCurrentDateTimeString();
  await insertFileAttachmentReady({ ...file, fileSize, createdDate });
  return recordOf({ id, taskId, sortOrder }, { kind: FILE, status: 'ready', ...names, fileSize }, createdDate);
}

export async function pickAndCommitFile({
  taskId,
  onStaged,
}: {
  taskId: string;
  onStaged?: OnStaged;
}): Promise<AttachmentRecord | null> {
  const [entry] = await pickDocuments({ multiple: false });
  if (!entry) return null;
  await ensureAttachmentDirs();
  const { uri, name, type, size, error } = entry;
  if (error || !uri) throw new Error(`Document picker error: ${error ?? 'no file'}`);
  checkFileSize(size);

  const file = await fileFor(taskId, { names: [name], type });
  onStaged?.(fileStandIn(file, size));
  const [copy] = await device().pickers.keepLocalCopies([{ uri, fileName: file.fileName }]);
  if (copy?.status !== 'success') throw new Error(`keeping a local copy failed: ${copy?.copyError ?? 'unknown'}`);
  const path = posixPath(copy.localUri);
  const failure = `[attachmentStorage] failed to move picked file into attachments: ${path}`;
  return keepFile(file, path, size ?? 0, failure);
}

export async function commitPastedFile(pasted: {
  taskId: string;
  srcPath: string;
  originalName?: string | null;
  mimeType?: string | null;
  onStaged?: OnStaged;
}): Promise<AttachmentRecord> {
  const { taskId, srcPath, originalName, mimeType, onStaged } = pasted;
  await ensureAttachmentDirs();
  const size = (await device().utils.fsFileSize(srcPath)) ?? 0;
  checkFileSize(size);
  const file = await fileFor(taskId, { names: [originalName, srcPath], type: mimeType });
  onStaged?.(fileStandIn(file, size));
  return keepFile(file, srcPath, size, `[attachmentStorage] failed to move pasted file into attachments: ${srcPath}`);
}

/** Attaches a picked or pasted file, as a photo where that is possible. */
export async function commitMedium(
  medium: ClipboardMediaItem & { taskId: string; onStaged?: OnStaged },
): Promise<AttachmentRecord> {
  const { path, sizeBytes } = medium;
  if (!(await becomesPhoto(medium))) return commitPastedFile({ ...medium, srcPath: path });
  checkFileSize(sizeBytes);
  return commitCapture({ ...medium, capturedPath: path });
}
