const ownIds = new Set<string>();

/** To be told of every attachment that is made here, before its first file is written. */
export function noteOwnAttachment(id: string): void {
  ownIds.add(id);
}

const AGAIN_AFTER_MS = 60_000;
let passLeft = () => {};
let isPassDue = false;

/** `pass` takes up what this run has left, after a while. */
export function onLeft(pass: () => void): void {
  passLeft = pass;
}

/** From now on it counts as what an earlier run of the app has left. */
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

/** To be told of work on attachments that a sign-out waits for. */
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

/** Whether this run of the app began the attachment, so that it is no leftover of an earlier one. */
export const isFromThisRun = (id: string) => ownIds.has(id);
