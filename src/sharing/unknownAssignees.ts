import { refetchSharingState } from './sharingState';

const UNRESOLVED_ASSIGNEE_REFETCH_MS = 60_000;

let askedAt = 0;

/** Fetches the shares again when the store does not know an assignee, but at most once a minute. */
export function askForUnknownAssignee(): void {
  const now = Date.now();
  if (now - askedAt < UNRESOLVED_ASSIGNEE_REFETCH_MS) return;
  askedAt = now;
  // If this fails, the task's row goes on showing a person without a name.
  refetchSharingState().catch(() => {});
}
