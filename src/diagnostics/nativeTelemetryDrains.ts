import { device } from '../platform/device';
import { flushTelemetryNow } from './telemetryUploader';

/** Uploads the crash reports that earlier runs of the app have left. */
export async function drainNativeCrashes(): Promise<void> {
  try {
    const crashes = JSON.parse(device().telemetry.drainCrashes());
    if (Array.isArray(crashes) && crashes.length) await flushTelemetryNow();
  } catch {
    // The reports stay stored on the device, so a later upload sends them.
  }
}

export async function drainNativeBlobs(): Promise<void> {
  try {
    device().telemetry.drainBlobs();
  } catch {
    // A failure is ignored, since the app does not use the result of this call.
  }
}
