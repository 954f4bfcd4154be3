const ownIds = new Set<string>();

/** To be told of every attachment that is made here, before its first file is written. */
export function noteOwnAttachment(id: string): void {
  ownIds.add(id);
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
