import { putFileToUrl, type UploadGrant } from './attachmentsApi';

// What the uploads of tasks and notes have in common: they send the bytes, and then confirm them.

/** Delays between attempts to confirm an upload, since its task or note may still be on its way to the service. */
const NOTE_CONFIRM_BACKOFF_MS = [200, 400, 800, 1600, 2500, 4000];

export function throwIfAborted({ aborted }: AbortSignal): void {
  if (aborted) throw Object.assign(new Error('Aborted'), { name: 'AbortError' });
}

/** Resolves after `ms`, or at once when the upload is cancelled. */
const wait = (ms: number, signal: AbortSignal) =>
  new Promise<void>((resolve) => {
    const timer = setTimeout(resolve, ms);
    signal.addEventListener('abort', () => {
      clearTimeout(timer);
      resolve();
    });
  });

/** Confirms an upload, and tries again as long as `isOnItsWay` says so of the service's refusal. */
export async function confirmWithBackoff<Answer>(
  confirm: () => Promise<Answer>,
  isOnItsWay: (error: unknown) => boolean | Promise<boolean>,
  signal: AbortSignal,
): Promise<Answer> {
  for (let attempt = 0; ; attempt++) {
    throwIfAborted(signal);
    try {
      const answer = await confirm();
      // The attachment may have been deleted meanwhile.
      throwIfAborted(signal);
      return answer;
    } catch (error) {
      if (attempt === NOTE_CONFIRM_BACKOFF_MS.length || !(await isOnItsWay(error))) throw error;
      await wait(NOTE_CONFIRM_BACKOFF_MS[attempt], signal);
    }
  }
}

interface SentFiles {
  fileUri: string;
  mimeType: string;
  thumbUri: string | null;
  /** The beginning of the line that is logged if the thumbnail fails. The upload goes on without one. */
  thumbFailure: string;
}

export async function putFiles(grant: UploadGrant, files: SentFiles, signal: AbortSignal): Promise<void> {
  const { fileUri, mimeType, thumbUri, thumbFailure } = files;
  const { uploadUrl, thumbnailUploadUrl } = grant;
  await Promise.all([
    putFileToUrl({ url: uploadUrl, fileUri, contentType: mimeType, signal }),
    thumbUri &&
      thumbnailUploadUrl &&
      putFileToUrl({ url: thumbnailUploadUrl, fileUri: thumbUri, contentType: 'image/jpeg', signal }).catch((error) =>
        console.warn(`${thumbFailure}; proceeding`, error),
      ),
  ]);
}
