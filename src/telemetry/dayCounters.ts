import { device } from '../platform/device';
import { telemetry, todayLocalDateString } from './telemetry';

interface DayCounter {
  name?: unknown;
  value?: unknown;
  dateString?: unknown;
}

/** Records the usage counters of past days as events. Today's counters go on counting. */
export async function drainCountersFromYesterday(): Promise<void> {
  let counters: DayCounter[];
  try {
    const drained: unknown = JSON.parse(device().telemetry.drainCounters(todayLocalDateString()));
    counters = Array.isArray(drained) ? drained : [];
  } catch {
    // Unreadable counters count as none.
    return;
  }
  for (const { name, value, dateString } of counters) {
    if (typeof name !== 'string' || !name || typeof value !== 'number') continue;
    telemetry.track(`counter.${name}`, { value, bucket_date: dateString });
  }
}
