import type { TelemetryBatch } from '../diagnostics/telemetryUploader';
import { seamOf } from './seam';

interface Sync {
  schedulePush(): void;
  /** The service client itself records diagnostics, so they do not know it. */
  postTelemetryBatch(batch: TelemetryBatch): Promise<unknown>;
}

export const syncSeam = seamOf<Sync>({
  schedulePush() {},
  postTelemetryBatch: () => Promise.reject(new Error('No service to send diagnostics to')),
});
