import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { inspect } from 'node:util';
import { expect, test, vi } from 'vitest';
import { WebSocket } from 'ws';
import { startService } from '../../service/startService';
import { PASSWORD, request } from '../../service/testDevice';
import { openSyncedPhone } from '../../tests/syncedPhone';
import { getSyncMeta } from '../db/syncMeta';
import { telemetry } from '../telemetry/telemetry';
import { loginUser, logoutUser } from './account';
import { onTokenRefreshed } from './sessionEvents';
import { WebSocketClient } from './webSocketClient';

const LEVELS = ['debug', 'log', 'info', 'warn', 'error'] as const;
const WRONG_PASSWORD = 'not my password';

test('no log and no diagnostic record holds a password, a token or the live channel’s address', async () => {
  const addresses: string[] = [];
  class NotedSocket extends WebSocket {
    constructor(address: string) {
      super(address);
      addresses.push(address);
    }
  }
  vi.stubGlobal('WebSocket', NotedSocket);

  const dataDir = mkdtempSync(join(tmpdir(), 'tolvo-secrets-'));
  const service = await startService({ port: 0, dataDir, test: true });
  const phone = await openSyncedPhone(`http://localhost:${service.port}/api/v1`);
  const logged: string[] = [];
  const log = (...values: unknown[]) => void logged.push(inspect(values, { depth: 9, maxStringLength: null }));
  for (const level of LEVELS) vi.spyOn(console, level).mockImplementation(log);
  const secrets = new Set([PASSWORD, WRONG_PASSWORD, '/ws?']);
  const noteTokens = () => {
    for (const [name, value] of phone.device.secrets) if (name.includes('token')) secrets.add(value);
  };
  telemetry.bootstrap({ clientId: (await getSyncMeta())!.clientId, userId: null });
  onTokenRefreshed(() => {
    noteTokens();
    WebSocketClient.reconnect();
  });

  await phone.signUp('anna', PASSWORD);
  noteTokens();
  await vi.waitFor(() => expect(addresses).toHaveLength(1));
  await request(service.port, 'POST', '/__test/expire-tokens', {});
  await phone.syncNow('both');
  await vi.waitFor(() => expect(addresses).toHaveLength(2));
  await phone.dispatch(logoutUser());
  phone.stop();
  await phone.dispatch(loginUser({ email: 'anna@example.com', password: WRONG_PASSWORD }));
  await phone.signIn('anna', PASSWORD);
  noteTokens();
  await service.close();
  await phone.syncNow('both');
  // Waits until a new attempt to open the live channel has failed.
  await vi.waitFor(() => expect(logged.join()).toContain('[WS] error'));
  phone.stop();
  rmSync(dataDir, { recursive: true });

  telemetry.flush();
  const records = phone.device.telemetry.drain(10_000);
  expect(records).toContain('/auth/login');
  expect(secrets.size).toBeGreaterThanOrEqual(3 + 6);
  for (const secret of secrets) {
    expect(logged.filter((text) => text.includes(secret))).toEqual([]);
    expect(records).not.toContain(secret);
  }
});
