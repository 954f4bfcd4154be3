import { clearAttachmentCache } from '../attachments/attachmentCache';
import { bindAttachmentFetcher, clearTaskUrlCache } from '../attachments/attachmentFetcher';
import { recoverAttachments } from '../attachments/attachmentRecovery';
import {
  bindAttachmentUploader,
  enqueue,
  recoverPendingUploads,
  resumeUploadsHeldByGate,
  retryOfflineUploads,
} from '../attachments/attachmentUploader';
import { clearAvatarCache, invalidateAvatar } from '../attachments/avatarCache';
import { clearRowMedia } from '../attachments/rowMedia';
import { pickAndCommitFile, pickAndCommitGalleryImage } from '../attachments/taskAttachments';
import { joinComposerNeighbours } from '../composer/neighbours';
import { preloadDayCompleteHaptics } from '../day/celebration';
import { animateSyncArrivals } from '../day/syncArrivals';
import { forgetListedRows } from '../daylist/rowAttachments';
import { onTelemetryPost } from '../diagnostics/telemetryUploader';
import i18n from '../i18n/i18n';
import { noteLocalListPrefWrite, onPrefsRefused } from '../sharing/listPrefsSync';
import { clearSharing, forceFullRepull, refetchSharingState } from '../sharing/sharingState';
import { getStore } from '../store/access';
import { onLocalChange } from '../store/syncTrigger';
import { onBlockedWrite } from '../store/viewerGate';
import { apiRequest } from '../sync/apiClient';
import { endSessionLocally } from '../sync/endedSession';
import { joinSyncNeighbours } from '../sync/neighbours';
import { onSessionRefused } from '../sync/sessionEvents';
import { schedulePush } from '../sync/syncEngine';
import { hapticNotification } from '../ui/haptics';
import { preloadSounds } from '../ui/sounds';
import { toast } from '../ui/toast';

// The one file that knows every subsystem: it fills the places where an earlier one calls a later one.

let joined = false;

function clearMediaCaches(): void {
  void clearAttachmentCache();
  void clearAvatarCache();
  clearRowMedia();
  clearTaskUrlCache();
  forgetListedRows();
}

export function joinSubsystems(): void {
  if (joined) return;
  joined = true;
  onBlockedWrite((textKey) => {
    hapticNotification('warning');
    toast.error(i18n.t(textKey));
  });
  onLocalChange({ schedulePush, noteLocalListPrefWrite });
  onSessionRefused(() => endSessionLocally({ tokensMustClear: true }));
  onPrefsRefused(refetchSharingState);
  onTelemetryPost((batch) => apiRequest('/telemetry/batch', { method: 'POST', body: batch, bare: true }));
  joinComposerNeighbours({
    enqueueUpload: (id) => enqueue(id, { quiet: true }),
    pickGalleryImage: pickAndCommitGalleryImage,
    pickFile: pickAndCommitFile,
  });
  joinSyncNeighbours({
    resumeUploadsHeldByGate,
    retryOfflineUploads,
    clearMediaCaches,
    forgetAvatar: (avatarUrl) => void invalidateAvatar(avatarUrl),
    refetchSharingState,
    forceFullRepull,
    clearSharing,
    animateArrivals: animateSyncArrivals,
  });
}

/** Uploads begin with what is ready; what an earlier run left half done follows. */
function startAttachments(): void {
  const recovered = recoverAttachments();
  const store = getStore();
  if (!store) return;
  bindAttachmentUploader(store);
  bindAttachmentFetcher(store);
  void recoverPendingUploads();
  void recovered.then(recoverPendingUploads);
}

/** What goes on by itself once the store has been announced. */
export function startBackgroundWork(): void {
  preloadDayCompleteHaptics();
  void preloadSounds();
  startAttachments();
}
