import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { openTestApp } from '../../tests/testApp';
import { AuthManager } from '../sync/authManager';
import { WebSocketClient } from '../sync/webSocketClient';
import { watchForEmailVerified } from './emailVerificationWatch';

class FakeSocket {
  static opened: FakeSocket[] = [];
  onopen?: () => void;
  onclose?: ((event: object) => void) | null;
  onmessage?: ((event: { data: string }) => void) | null;
  send = vi.fn();
  close = vi.fn();
  constructor() {
    FakeSocket.opened.push(this);
  }
}

let token: string | null;
beforeEach(async () => {
  const app = await openTestApp();
  token = 'token';
  FakeSocket.opened = [];
  vi.stubGlobal('WebSocket', FakeSocket);
  vi.spyOn(AuthManager, 'getAccessToken').mockImplementation(async () => token);
  app.device.serviceUrl = 'http://localhost/api/v1';
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'setInterval', 'clearInterval'] });
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
  vi.unstubAllGlobals();
});

const settle = () => new Promise((resolve) => setImmediate(resolve));
const sockets = async (count: number) => {
  for (let turn = 0; turn < 20 && FakeSocket.opened.length < count; turn++) await settle();
  expect(FakeSocket.opened).toHaveLength(count);
  return FakeSocket.opened[count - 1];
};

test('only the word that the address is confirmed is a signal, and an ended session reaches its handler', async () => {
  const kicked = vi.spyOn(WebSocketClient, 'handleSessionKicked').mockResolvedValue();
  const onSignal = vi.fn();
  const stop = watchForEmailVerified(onSignal);
  const socket = await sockets(1);
  for (const data of ['null', '7', 'no JSON', '{"type":"ping"}', '{"type":"changes"}']) socket.onmessage!({ data });
  expect(onSignal).not.toHaveBeenCalled();
  socket.onmessage!({ data: '{"type":"email_verified"}' });
  expect(onSignal).toHaveBeenCalledTimes(1);
  expect(socket.send).not.toHaveBeenCalled();

  socket.onmessage!({ data: '{"type":"session_kicked","reason":"made up"}' });
  expect(kicked).toHaveBeenCalledWith('session_revoked');
  expect(socket.close).toHaveBeenCalledTimes(1);
  stop();
});

test('a lost socket is opened again ever later, until one opens; none once the watch has ended', async () => {
  const stop = watchForEmailVerified(() => {});
  let socket = await sockets(1);
  for (const [index, seconds] of [5, 10, 20, 40, 60, 60].entries()) {
    socket.onclose!({ code: 4001 });
    vi.advanceTimersByTime(seconds * 1000 - 1);
    await settle();
    await sockets(index + 1);
    vi.advanceTimersByTime(1);
    socket = await sockets(index + 2);
  }
  socket.onopen!();
  socket.onclose!({ code: 1006 });
  vi.advanceTimersByTime(5000);
  // Stops the watch while it is still reading the sign-in data for its next connection.
  stop();
  for (let turn = 0; turn < 20; turn++) await settle();
  await sockets(7);
  expect(vi.getTimerCount()).toBe(0);
});
