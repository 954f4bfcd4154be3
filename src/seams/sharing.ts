import { seamOf } from './seam';

interface Sharing {
  refetchSharingState(): Promise<void>;
  /** Call when shares have changed. Always starts a new fetch, as one that is already running may miss the change. */
  refetchChangedSharing(): Promise<void>;
  /** Pulls everything from the beginning. This adds the rows of joined shares and deletes those of ended ones. */
  forceFullRepull(): Promise<void>;
  clearSharing(): void;
  /** Call when the user's own preferences for a shared list have changed. Sends them soon. */
  noteLocalListPrefWrite(): void;
  /** Call before a sign-out. Sends those preferences that the service has not got yet. */
  finishListPrefs(): Promise<void>;
}

export const sharingSeam = seamOf<Sharing>({
  async refetchSharingState() {},
  async refetchChangedSharing() {},
  async forceFullRepull() {},
  clearSharing() {},
  noteLocalListPrefWrite() {},
  async finishListPrefs() {},
});
