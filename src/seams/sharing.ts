import { seamOf } from './seam';

interface Sharing {
  refetchSharingState(): Promise<void>;
  /** For news of a change, which what is being fetched may miss. */
  refetchChangedSharing(): Promise<void>;
  /** Pulls everything from the beginning, so that rows of shares that began or ended match the service. */
  forceFullRepull(): Promise<void>;
  clearSharing(): void;
  /** Starts the pusher of the user's own list preferences. */
  noteLocalListPrefWrite(): void;
  /** Shows with whom a note or a list is shared; null while there is nothing to show it. */
  openManageShare: ((resource: { resourceType: string; resourceId: string }) => void) | null;
}

export const sharingSeam = seamOf<Sharing>({
  async refetchSharingState() {},
  async refetchChangedSharing() {},
  async forceFullRepull() {},
  clearSharing() {},
  noteLocalListPrefWrite() {},
  openManageShare: null,
});
