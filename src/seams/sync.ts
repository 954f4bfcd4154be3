import type { TelemetryBatch } from '../diagnostics/telemetryUploader';
import { seamOf } from './seam';

interface Sync {
  schedulePush(): void;
  /** Resolves once the database has the changes of other devices, or after a few seconds without them. */
  pullInTime(): Promise<void>;
  /** Goes through the seam, as the service client itself records diagnostics and would make an import cycle. */
  postTelemetryBatch(batch: TelemetryBatch): Promise<unknown>;
}

export const syncSeam = seamOf<Sync>({
  schedulePush() {},
  async pullInTime() {},
  postTelemetryBatch: () => Promise.reject(new Error('No service to send diagnostics to')),
});
