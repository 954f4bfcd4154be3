import { monotonicNow } from '../lib/clock';
import { telemetry } from './telemetry';
import { shouldSample } from './telemetrySampling';

const SLOW_QUERY_MS = 50;

/**
 * Reports how long a database call took, and passes on its result or failure. The operation is started synchronously,
 * since rows are written in the order in which the writers are called.
 */
export function timedDb<T>(label: string, operation: () => Promise<T>): Promise<T> {
  const start = monotonicNow();
  const report = (failed: boolean) => {
    const elapsed = monotonicNow() - start;
    const fields = () => ({ query: label, failed });
    if (elapsed >= SLOW_QUERY_MS) telemetry.metricLazy('perf.db.slow_query', elapsed, fields);
    else if (shouldSample('perf.db.query')) telemetry.metricLazy('perf.db.query', elapsed, fields);
  };
  return operation().then(
    (result) => {
      report(false);
      return result;
    },
    (failure) => {
      report(true);
      throw failure;
    },
  );
}
