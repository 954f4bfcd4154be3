import { resolveAttachmentUris } from '../attachments/attachmentFiles';
import { clearRowMedia } from '../attachments/rowMedia';
import { pickAndCommitFile, pickAndCommitGalleryImage } from '../attachments/taskAttachments';
import { joinComposerNeighbours } from '../composer/neighbours';
import { preloadDayCompleteHaptics } from '../day/celebration';
import { animateSyncArrivals } from '../day/syncArrivals';
import { joinRowAttachments } from '../daylist/rowAttachments';
import { onTelemetryPost } from '../diagnostics/telemetryUploader';
import i18n from '../i18n/i18n';
import { noteLocalListPrefWrite, onPrefsRefused } from '../sharing/listPrefsSync';
import { clearSharing, forceFullRepull, refetchSharingState } from '../sharing/sharingState';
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
  joinComposerNeighbours({ pickGalleryImage: pickAndCommitGalleryImage, pickFile: pickAndCommitFile });
  joinRowAttachments({ localThumbOf: (attachment) => resolveAttachmentUris(attachment).thumb, listRemote() {} });
  joinSyncNeighbours({
    clearMediaCaches: clearRowMedia,
    refetchSharingState,
    forceFullRepull,
    clearSharing,
    animateArrivals: animateSyncArrivals,
  });
}

/** What goes on by itself once the store has been announced. */
export function startBackgroundWork(): void {
  preloadDayCompleteHaptics();
  void preloadSounds();
}
