import { device } from '../platform/device';

export interface TelemetryEvent {
  type: 'event' | 'metric' | 'error';
  name: string;
  timestamp: string;
  payload: Record<string, unknown>;
  priority: number;
}

const RING_SIZE = 200;
const DRAIN_DELAY_MS = 100;

let ring: TelemetryEvent[] = [];
let drainTimer: ReturnType<typeof setTimeout> | null = null;

function drainRing(): void {
  drainTimer = null;
  if (!ring.length) return;
  const events = ring;
  ring = [];
  try {
    device().telemetry.enqueueBatch(
      JSON.stringify(events.map((event) => ({ ...event, payload: JSON.stringify(event.payload) }))),
    );
  } catch {
    // A failure loses these records, but must not disturb the caller.
  }
}

/** Buffers the newest records, and hands those of a burst to the native queue in a single call. */
export function pushEvent(event: TelemetryEvent): void {
  if (ring.length >= RING_SIZE) ring.shift();
  ring.push(event);
  drainTimer ??= setTimeout(drainRing, DRAIN_DELAY_MS);
}

export function flushRing(): void {
  if (drainTimer) clearTimeout(drainTimer);
  drainRing();
}
