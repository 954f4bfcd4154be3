import { device } from '../platform/device';
import type { Subscription } from '../platform/subscription';
import { syncSeam } from '../seams/sync';
import { telemetry } from '../telemetry/telemetry';
import { type BatchContext, getBatchContext } from '../telemetry/telemetryContext';
import { type DrainedRecord, prepareWireEvent, WIRE_MAX_EVENT_BYTES } from './wireEvent';

const UPLOAD_INTERVAL_MS = 300_000;
const BATCH_SIZE = 200;
const BACK_OFF_MS = [1000, 5000, 15_000, 60_000, 300_000];

export type TelemetryBatch = BatchContext & { events: unknown[] };

let timer: ReturnType<typeof setInterval> | null = null;
let lifecycle: Subscription | null = null;
let inFlight = false;
let failures = 0;
let lastFailureAt = 0;

/** The next queued records to upload; null when there are none. */
function drainBatch(): DrainedRecord[] | null {
  try {
    const records = JSON.parse(device().telemetry.drain(BATCH_SIZE));
    return Array.isArray(records) && records.length ? records : null;
  } catch {
    return null;
  }
}

function settle(settling: (ids: string) => void, ids: string): boolean {
  try {
    settling(ids);
    return true;
  } catch {
    // The records stay queued and are sent again.
    return false;
  }
}

async function uploadAll(): Promise<void> {
  telemetry.flush();
  const store = device().telemetry;
  for (let records = drainBatch(); records; records = drainBatch()) {
    const ids = records.map(({ id }) => id).join(',');
    const options = {
      clientId: telemetry.getClientId(),
      sessionId: telemetry.getSessionId(),
      maxBytes: WIRE_MAX_EVENT_BYTES,
    };
    try {
      await syncSeam.call.postTelemetryBatch({
        ...getBatchContext(),
        events: records.map((record) => prepareWireEvent(record, options)),
      });
    } catch (error) {
      const status = Number((error as { status?: unknown })?.status) || 0;
      // A batch that the service refuses (any 4xx status) is dropped. After any other failure it is sent again later.
      if (status >= 400 && status < 500) settle((all) => store.markUploaded(all), ids);
      else {
        settle((all) => store.bumpAttempts(all), ids);
        failures++;
        lastFailureAt = Date.now();
      }
      return;
    }
    failures = 0;
    // If records cannot be marked as uploaded, the upload ends here: it would send them again without end.
    if (!settle((all) => store.markUploaded(all), ids)) return;
  }
}

/**
 * Uploads all waiting records. Returns at once while another upload is running, or during the back-off after a failure.
 */
export async function flushTelemetryNow(): Promise<void> {
  if (inFlight) return;
  if (failures && Date.now() - lastFailureAt < BACK_OFF_MS[Math.min(failures, BACK_OFF_MS.length) - 1]) return;
  inFlight = true;
  try {
    await uploadAll();
  } finally {
    inFlight = false;
  }
}

const ignoreFailure = () => {
  // The records stay queued, and the next upload sends them.
};

async function flushInBackground(): Promise<void> {
  const store = device().telemetry;
  let token = 0;
  try {
    token = store.beginBackgroundFlush();
  } catch {
    // The upload is tried even if the system grants no time in the background.
  }
  await flushTelemetryNow().catch(ignoreFailure);
  if (token) settle(() => store.endBackgroundFlush(token), '');
}

export function startTelemetryUploader(): void {
  if (timer) return;
  timer = setInterval(() => void flushTelemetryNow().catch(ignoreFailure), UPLOAD_INTERVAL_MS);
  lifecycle = device().lifecycle.onChange((state) => {
    if (state !== 'active') void flushInBackground();
  });
}

export function stopTelemetryUploader(): void {
  if (timer) clearInterval(timer);
  timer = null;
  lifecycle?.remove();
  lifecycle = null;
}
