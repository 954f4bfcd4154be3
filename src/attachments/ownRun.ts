const ownIds = new Set<string>();

/** Call for each new attachment before its first file is written. Otherwise a clean-up may delete that file. */
export function noteOwnAttachment(id: string): void {
  ownIds.add(id);
}

const deletedEarly = new Set<string>();

/** Call when a file is deleted for good while it is still being copied. It has no database row yet to mark as deleted. */
export function noteDeletedEarly(id: string): void {
  deletedEarly.add(id);
}

export const isDeletedEarly = (id: string) => deletedEarly.has(id);

const AGAIN_AFTER_MS = 60_000;
let passLeft = () => {};
let isPassDue = false;

/** Sets the function that resumes postponed attachments. It runs a minute after one was postponed. */
export function onLeft(pass: () => void): void {
  passLeft = pass;
}

/** Postpones an attachment. It is then resumed like one that an earlier run of the app left unfinished. */
export function leaveToLaterPass(id: string): void {
  ownIds.delete(id);
  if (isPassDue) return;
  isPassDue = true;
  setTimeout(() => {
    isPassDue = false;
    passLeft();
  }, AGAIN_AFTER_MS);
}

let preparing: Promise<unknown> = Promise.resolve();

/** Registers work on attachments that a sign-out has to wait for. */
export function notePreparing(work: Promise<unknown>): void {
  preparing = Promise.allSettled([preparing, work]);
}

/** Resolves when no attachment is being prepared any more. */
export async function whenPrepared(): Promise<void> {
  for (let waited: unknown; waited !== preparing; ) {
    waited = preparing;
    await waited;
  }
}

/** Whether this run of the app is working on the attachment. If not, an earlier run may have left it unfinished. */
export const isFromThisRun = (id: string) => ownIds.has(id);
