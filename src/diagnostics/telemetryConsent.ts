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
    // Diagnostics go on with what works.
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
    // The next pass sends it.
  });
}

function revoke(): void {
  running = false;
  telemetry.setEnabled(false);
  stopTelemetryUploader();
  // What the client still holds would otherwise reach the store after it was emptied.
  telemetry.flush();
  native((store) => store.purge());
}

async function reconcile(given: boolean | undefined): Promise<void> {
  if (given ?? resolveTelemetryEnabled(await DBGetTelemetryEnabled())) await start();
  else revoke();
}

/**
 * Brings diagnostics in line with the user's answer. An answer just given is passed along, so that nothing waits for
 * its row. Passes run one after another; the promise never rejects.
 */
export function reconcileTelemetryConsent(options?: { consent: boolean }): Promise<void> {
  passes = passes
    .then(() => reconcile(options?.consent))
    .catch(() => {
      // The next pass tries again.
    });
  return passes;
}

/** Stops recording at once; what is queued stays for the user's next sign-in. */
export function pauseTelemetryForSignOut(): void {
  running = false;
  telemetry.setEnabled(false);
}
