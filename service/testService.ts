import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll } from 'vitest';
import { type RunningService, startService } from './startService';

/** Runs the service during the tests of one file. */
export function testService({ test = true } = {}): { readonly port: number } {
  const dataDir = mkdtempSync(join(tmpdir(), 'service-'));
  let service: RunningService;
  beforeAll(async () => {
    service = await startService({ port: 0, dataDir, test });
  });
  afterAll(async () => {
    await service.close();
    rmSync(dataDir, { recursive: true });
  });
  return {
    get port() {
      return service.port;
    },
  };
}
