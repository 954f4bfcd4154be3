import type { Subscription } from '../platform/utils';
import type { TolvoStore } from '../store/state';

/**
 * What sync starts in subsystems that stand on it. They join their own functions on; until then each does the least
 * that is right.
 */
export interface SyncNeighbours {
  // Sharing
  refetchSharingState(): Promise<void>;
  forceFullRepull(): Promise<void>;
  clearSharing(): void;
  // Notifications and reminders
  reconcileReminders(trigger: string): Promise<unknown>;
  askForNotificationsInContext(): Promise<unknown>;
  startNotificationArrivals(): Subscription;
  refetchNotifications(): Promise<unknown>;
  receiveNotification(item: unknown): void;
  receiveFeedEntry(item: unknown): void;
  clearNotifications(): void;
  flushFeedOutbox(): Promise<unknown>;
  clearFeedOutbox(): void;
  refetchUnseen(): Promise<unknown>;
  clearUnseenState(): void;
  // Attachments
  resumeUploadsHeldByGate(): void;
  retryOfflineUploads(): void;
  /** Forgets downloaded files, avatars and cached addresses of the user who left. */
  clearMediaCaches(): void;
  forgetAvatar(avatarUrl: string): void;
  /** Fades out what a sync removed and lets in what it brought; gives back what settles the motion afterwards. */
  animateArrivals: AnimateArrivals | null;
}

export type AnimateArrivals = (
  store: TolvoStore,
  read: () => Promise<RehydratedState>,
) => Promise<{ data: RehydratedState; settle(completed: boolean): void }>;

/** What the database holds, by slice; a slice that could not be read is missing. */
export type RehydratedState = Awaited<ReturnType<typeof import('../db/preload').getPreloadedValuesFromDatabase>>;

const nothing = () => {};
const nothingLater = async () => {};

const joined: SyncNeighbours = {
  refetchSharingState: nothingLater,
  forceFullRepull: nothingLater,
  clearSharing: nothing,
  reconcileReminders: nothingLater,
  askForNotificationsInContext: nothingLater,
  startNotificationArrivals: () => ({ remove: nothing }),
  refetchNotifications: nothingLater,
  receiveNotification: nothing,
  receiveFeedEntry: nothing,
  clearNotifications: nothing,
  flushFeedOutbox: nothingLater,
  clearFeedOutbox: nothing,
  refetchUnseen: nothingLater,
  clearUnseenState: nothing,
  resumeUploadsHeldByGate: nothing,
  retryOfflineUploads: nothing,
  clearMediaCaches: nothing,
  forgetAvatar: nothing,
  animateArrivals: null,
};

export const neighbours: Readonly<SyncNeighbours> = joined;

export function joinSyncNeighbours(functions: Partial<SyncNeighbours>): void {
  Object.assign(joined, functions);
}
