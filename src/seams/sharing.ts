import { seamOf } from './seam';

interface Sharing {
  /** Shows with whom a note or a list is shared; null while there is nothing to show it. */
  openManageShare: ((resource: { resourceType: string; resourceId: string }) => void) | null;
}

export const sharingSeam = seamOf<Sharing>({ openManageShare: null });
