const ownIds = new Set<string>();

/** To be told of every attachment that is made here, before its first file is written. */
export function noteOwnAttachment(id: string): void {
  ownIds.add(id);
}

/** Whether this run of the app began the attachment, so that it is no leftover of an earlier one. */
export const isFromThisRun = (id: string) => ownIds.has(id);
