import { whenWritesSettled } from '../db/queue';
import { DBGetTelemetryEnabled } from '../db/settingsRow';
import { getSyncMeta } from '../db/syncMeta';
import { device } from '../platform/device';
import type { NativeTelemetry } from '../platform/telemetry';
import { getStore } from '../store/access';
import { drainCountersFromYesterday } from '../telemetry/dayCounters';
import { telemetry } from '../telemetry/telemetry';
import { resolveTelemetryEnabled } from '../telemetry/telemetryConsentField';
import { installScriptErrorHandlers } from './installScriptErrorHandlers';
import { drainNativeBlobs, drainNativeCrashes } from './nativeTelemetryDrains';
import { flushTelemetryNow, startTelemetryUploader, stopTelemetryUploader } from './telemetryUploader';

let running = false;
let launchRecorded = false;
let passes: Promise<void> = Promise.resolve();

const signedInUserId = () => getStore()?.getState().auth?.user?.id ?? null;

function native(call: (store: NativeTelemetry) => void): void {
  try {
    call(device().telemetry);
  } catch {
    // If this call fails, the other parts of diagnostics still work.
  }
}

async function start(): Promise<void> {
  if (running) {
    telemetry.setUserId(signedInUserId());
    return;
  }
  const clientId = (await getSyncMeta())?.clientId;
  if (!clientId) return;
  telemetry.bootstrap({ clientId, userId: signedInUserId() });
  if (!telemetry.getSessionId()) return;

  running = true;
  telemetry.setEnabled(true);
  startTelemetryUploader();
  installScriptErrorHandlers();
  void drainNativeCrashes();
  void drainNativeBlobs();
  void drainCountersFromYesterday();
  native((store) => {
    store.startMemorySnapshotter();
    store.startAnrWatchdog();
  });
  if (launchRecorded) return;
  launchRecorded = true;
  telemetry.track('app.launch', { trigger: 'cold_start' });
  flushTelemetryNow().catch(() => {
    // The event stays queued, and the next upload sends it.
  });
}

function revoke(): void {
  running = false;
  telemetry.setEnabled(false);
  stopTelemetryUploader();
  // The buffer is emptied first: its records would otherwise reach the native store after the purge.
  telemetry.flush();
  native((store) => store.purge());
}

async function storedConsent(): Promise<boolean> {
  // During a sync, the user's latest answer may still wait to be written.
  await whenWritesSettled();
  return resolveTelemetryEnabled(await DBGetTelemetryEnabled());
}

async function reconcile(given: boolean | undefined): Promise<void> {
  if (given ?? (await storedConsent())) await start();
  else revoke();
}

/**
 * Starts or stops diagnostics according to the user's answer. An answer that was just given is passed as `consent`,
 * since it may not be stored yet. Calls run one after another, and the promise never rejects.
 */
export function reconcileTelemetryConsent(options?: { consent: boolean }): Promise<void> {
  passes = passes
    .then(() => reconcile(options?.consent))
    .catch(() => {
      // The next call tries again to start or stop diagnostics.
    });
  return passes;
}

/** Stops recording at once. Records that are still queued stay for the user's next sign-in. */
export function pauseTelemetryForSignOut(): void {
  running = false;
  telemetry.setEnabled(false);
}
