import type { TelemetryBatch } from '../diagnostics/telemetryUploader';
import { seamOf } from './seam';

interface Sync {
  schedulePush(): void;
  /** Resolves once the changes of other devices are in the database, or after a few seconds at most. */
  pullInTime(): Promise<void>;
  /**
   * Sends recorded diagnostics to the service. The code for diagnostics cannot import the service client, as that
   * records diagnostics itself: it would be an import cycle.
   */
  postTelemetryBatch(batch: TelemetryBatch): Promise<unknown>;
}

export const syncSeam = seamOf<Sync>({
  schedulePush() {},
  async pullInTime() {},
  postTelemetryBatch: () => Promise.reject(new Error('No service to send diagnostics to')),
});
