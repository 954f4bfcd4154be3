import { device } from '../platform/device';
import { flushTelemetryNow } from './telemetryUploader';

/** Uploads the crash reports of earlier processes at once. */
export async function drainNativeCrashes(): Promise<void> {
  try {
    const crashes = JSON.parse(device().telemetry.drainCrashes());
    if (Array.isArray(crashes) && crashes.length) await flushTelemetryNow();
  } catch {
    // The reports are queued or still stored, so a later pass sends them.
  }
}

export async function drainNativeBlobs(): Promise<void> {
  try {
    device().telemetry.drainBlobs();
  } catch {
    // Nothing depends on the result.
  }
}
