import { noteVideoPosterPath, photoPath, pictureName, thumbPath } from '../attachments/attachmentFiles';
import { confirmNoteUpload } from '../attachments/attachmentsApi';
import type { NoteMediaFile } from '../attachments/noteMedia';
import { isUnreached, RETRY_AFTER_MS } from '../attachments/uploadRules';
import {
  deleteNoteUpload,
  loadNoteUploads,
  markNoteUploadBegun,
  type NoteUpload,
  putNoteUpload,
} from '../db/noteUploads';
import { isFirstUploadDue } from '../db/syncMeta';
import { device } from '../platform/device';
import { getState } from '../store/access';
import { findLiveNote } from '../store/rowReveal';
import { AuthManager } from '../sync/authManager';
import { isEmailGated } from '../sync/emailGate';
import type { NoteMediaKind } from './noteErrors';
import {
  cancelNoteImageUpload,
  isTerminalNoteUploadFailure,
  type NoteUploadRequest,
  uploadNoteImage,
} from './noteUpload';

// Brings the attachments of notes to the service, however often that is interrupted and whether their notes are open or
// not. What is still to be sent is stored; it is tried again after a while, after a sync, a sign-in and a start.

/**
 * How long an attachment waits that its note no longer names: a change of another phone may bring it back. One that was
 * pasted from another note is looked for as long.
 */
const UNNAMED_FOR_MS = 7 * 24 * 60 * 60 * 1000;

interface Failure {
  /** Once the attachment has gone to another note, that one's failure says nothing of it. */
  noteId: string;
  at: number;
  tries: number;
  /** The connection failed, so it is worth a try as soon as there is one. */
  isOffline: boolean;
}

const failures = new Map<string, Failure>();
const running = new Map<string, Promise<void>>();
/** One after the other; who is asked for meanwhile finds what the one before could not send yet. */
let passes: Promise<void> = Promise.resolve();

function requestOf(upload: NoteUpload): NoteUploadRequest {
  const { id, kind, fileName, originalName, fileSize, ...facts } = upload;
  const thumbFile = { image: thumbPath(pictureName(id)), video: noteVideoPosterPath(id), file: null }[kind];
  return {
    ...facts,
    attachmentId: id,
    photoFile: photoPath(fileName),
    thumbFile,
    photoSize: fileSize ?? 0,
    // Files keep the id, whose extension tells the type.
    fileName: kind === 'video' ? (originalName ?? fileName) : fileName,
  };
}

function isConnected(): boolean {
  let isOnline = true;
  const report = device().network.onChange(({ connected }) => {
    isOnline = connected;
  });
  report.remove();
  return isOnline;
}

/**
 * Before the account has what was made here, it does not know the note either. Offline nothing is tried, so that no backoff
 * delays it: it is sent with the first sync.
 */
const maySend = async () =>
  isConnected() && (await AuthManager.isAuthenticated()) && !isEmailGated() && !(await isFirstUploadDue());

const waitAfter = ({ tries }: Failure) => RETRY_AFTER_MS[Math.min(tries, RETRY_AFTER_MS.length) - 1];

function noteFailure({ id, noteId }: NoteUpload, error: unknown): void {
  if ((error as Error | null)?.name === 'AbortError') return;
  // What was refused is refused again until the user has made room for it, say.
  const tries = isTerminalNoteUploadFailure(error) ? RETRY_AFTER_MS.length : (failures.get(id)?.tries ?? 0) + 1;
  const failure = { noteId, at: Date.now(), tries, isOffline: isUnreached(error) };
  failures.set(id, failure);
  setTimeout(() => void resumeNoteUploads(), waitAfter(failure));
}

async function attempt(upload: NoteUpload): Promise<void> {
  const { id } = upload;
  try {
    // An earlier run may have ended right before it heard that all is well.
    const isThere = upload.isBegun && (await confirmNoteUpload(id).catch(() => null));
    if (!isThere) {
      await markNoteUploadBegun(id);
      await uploadNoteImage(requestOf(upload));
    }
  } catch (error) {
    noteFailure(upload, error);
    throw error;
  }
  await forgetNoteUpload(id);
}

export async function forgetNoteUpload(id: string): Promise<void> {
  failures.delete(id);
  await deleteNoteUpload(id);
}

/**
 * To be called before the note names the attachment. From then on it reaches the service by itself; `sendNoteUpload` lets
 * the caller hear how the first try ends.
 */
export function keepNoteUpload(noteId: string, media: NoteMediaFile, kind: NoteMediaKind): NoteUpload {
  const { photoFile: _, thumbFile: __, thumbName: ___, ...facts } = media;
  const upload = { ...facts, noteId, kind, addedAt: Date.now() };
  void putNoteUpload(upload);
  return upload;
}

/** Gives what was pasted from another note its own file, for which no connection is needed if the other's is here. */
export async function finishNoteCopy(copy: NoteUpload): Promise<{ media: NoteMediaFile; upload: NoteUpload } | null> {
  // It comes with the editor, and a start does without it.
  const { makeNoteCopy } = await import('./noteCopies');
  const made = await makeNoteCopy(copy);
  return made && { media: made.media, upload: keepNoteUpload(copy.noteId, made.media, made.kind) };
}

/** Rejects when the try fails; the upload stays for the next one. */
export async function sendNoteUpload(upload: NoteUpload): Promise<void> {
  // Without an account there is nowhere to send it yet.
  if (!(await maySend())) return;
  const { id } = upload;
  const own = running.get(id) ?? attempt(upload).finally(() => running.delete(id));
  running.set(id, own);
  await own;
}

const isNamed = ({ id, noteId }: NoteUpload) => !!findLiveNote(getState(), noteId)?.body.includes(id);

/** Forgets what nobody misses any more. */
async function isWanted(upload: NoteUpload): Promise<boolean> {
  const isThere = await device().utils.fsExists(photoPath(upload.fileName));
  if (isThere && isNamed(upload)) return true;
  const isLost = !isThere && !upload.copyOf;
  if (isLost || Date.now() - upload.addedAt > UNNAMED_FOR_MS) await forgetNoteUpload(upload.id);
  return false;
}

async function withOwnFile(upload: NoteUpload): Promise<NoteUpload> {
  if (!upload.copyOf) return upload;
  const made = await finishNoteCopy(upload).catch((error) => {
    console.warn(`[noteUploads] ${upload.id} not copied`, error);
    return null;
  });
  return made?.upload ?? upload;
}

/** What stands in a note and is still to be sent. */
export async function waitingNoteUploads(): Promise<NoteUpload[]> {
  return (await loadNoteUploads()).filter(isNamed);
}

type IsDue = (failure: Failure) => boolean;

async function sendWhatWaits(isDue: IsDue): Promise<void> {
  const uploads = await Promise.all((await loadNoteUploads()).map(withOwnFile));
  if (!uploads.length || !(await maySend())) return;
  for (const upload of uploads) {
    const failure = failures.get(upload.id);
    const hasToWait = failure?.noteId === upload.noteId && !isDue(failure);
    if (hasToWait || !(await isWanted(upload))) continue;
    await sendNoteUpload(upload).catch((error) => console.info(`[noteUploads] ${upload.id} waits:`, error?.message));
    // The others would fare no better.
    if (failures.get(upload.id)?.isOffline) return;
  }
}

function startPass(isDue: IsDue): Promise<void> {
  passes = passes.then(() => sendWhatWaits(isDue)).catch((error) => console.warn('[noteUploads] nothing sent', error));
  return passes;
}

const hasWaited: IsDue = (failure) => Date.now() >= failure.at + waitAfter(failure);

export const resumeNoteUploads = () => startPass(hasWaited);

/** After a sync the connection is known to work. */
export const retryOfflineNoteUploads = () =>
  startPass((failure) => hasWaited(failure) || (failure.isOffline && Date.now() >= failure.at + RETRY_AFTER_MS[0]));

/** The last chance before a sign-out: also for what was refused. Resolves when all have had it. */
export const sendAllNoteUploads = () => startPass(() => true);

/** Leaves alone what belonged to a user who has signed out. */
export function dropNoteUploads(): void {
  for (const id of running.keys()) cancelNoteImageUpload(id);
  failures.clear();
}
