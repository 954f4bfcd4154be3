import type { TelemetryBatch } from '../diagnostics/telemetryUploader';
import { seamOf } from './seam';

interface Sync {
  schedulePush(): void;
  /** Resolves once the database has the changes of other devices, or after a few seconds without them. */
  pullInTime(): Promise<void>;
  /**
   * Sends recorded diagnostics to the service. It is in this seam because the service client itself records
   * diagnostics, and importing it there would make a cycle.
   */
  postTelemetryBatch(batch: TelemetryBatch): Promise<unknown>;
}

export const syncSeam = seamOf<Sync>({
  schedulePush() {},
  async pullInTime() {},
  postTelemetryBatch: () => Promise.reject(new Error('No service to send diagnostics to')),
});
