import { apiRequest } from '../sync/apiClient';
import { onTelemetryPost } from '../diagnostics/telemetryUploader';
import i18n from '../i18n/i18n';
import { onBlockedWrite } from '../store/viewerGate';
import { hapticNotification, preloadHaptics } from '../ui/haptics';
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
}

/** What goes on by itself once the store has been announced. */
export function startBackgroundWork(): void {
  preloadHaptics(['triumph', 'chime']);
}
