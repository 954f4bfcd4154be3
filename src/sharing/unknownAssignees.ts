import { refetchSharingState } from './sharingState';

const UNRESOLVED_ASSIGNEE_REFETCH_MS = 60_000;

let askedAt = 0;

/** Somebody is assigned whom the store does not know: the shares may have changed. Asks at most once a minute. */
export function askForUnknownAssignee(): void {
  const now = Date.now();
  if (now - askedAt < UNRESOLVED_ASSIGNEE_REFETCH_MS) return;
  askedAt = now;
  // The row goes on showing a person without a name.
  refetchSharingState().catch(() => {});
}
