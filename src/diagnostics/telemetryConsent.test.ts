import { beforeEach, expect, test, vi } from 'vitest';
import { openTestApp, type TestApp } from '../../tests/testApp';
import { withDbTransaction } from '../db/queue';
import { getSyncMeta } from '../db/syncMeta';
import { syncSeam } from '../seams/sync';
import { telemetry } from '../telemetry/telemetry';
import { pauseTelemetryForSignOut, reconcileTelemetryConsent } from './telemetryConsent';
import { flushTelemetryNow } from './telemetryUploader';

let app: TestApp;
const queued = (): string[] => JSON.parse(app.device.telemetry.drain(5000)).map(({ name }: { name: string }) => name);

const post = vi.fn(async (_batch: { events: unknown[] }) => ({}));
syncSeam.join({ ...syncSeam.call, postTelemetryBatch: post });

beforeEach(async () => {
  await reconcileTelemetryConsent({ consent: false });
  app = await openTestApp();
  post.mockReset().mockResolvedValue({});
});

test('it runs for whoever has agreed, and an answer taken back leaves nothing behind', async () => {
  await reconcileTelemetryConsent();
  telemetry.track('before');
  telemetry.flush();
  expect([queued(), post.mock.calls]).toEqual([[], []]);

  app.dispatch({ type: 'settings/setTelemetryEnabled', payload: true });
  await reconcileTelemetryConsent();
  expect(telemetry.getClientId()).toBe((await getSyncMeta())?.clientId);
  await vi.waitFor(() => expect(post).toHaveBeenCalled());

  telemetry.track('queued');
  telemetry.flush();
  telemetry.count('task.create');
  telemetry.track('still in the client');
  await reconcileTelemetryConsent({ consent: false });
  telemetry.flush();
  expect([queued(), app.device.telemetry.readCounters()]).toEqual([[], '[]']);
});

test.each([true, false])('the answer %s also counts while a sync keeps it from being stored', async (consent) => {
  app.dispatch({ type: 'settings/setTelemetryEnabled', payload: !consent });
  await reconcileTelemetryConsent({ consent: !consent });

  await new Promise<void>((begun) => {
    void withDbTransaction(async () => {
      begun();
      await new Promise((end) => setTimeout(end, 20));
    });
  });
  app.dispatch({ type: 'settings/setTelemetryEnabled', payload: consent });
  void reconcileTelemetryConsent({ consent });
  // The app's root does this at each change of the setting.
  await reconcileTelemetryConsent();

  telemetry.track('after the answer');
  telemetry.flush();
  expect(queued().includes('after the answer')).toBe(consent);
});

test('a sign-out stops recording and keeps what waits', async () => {
  await reconcileTelemetryConsent({ consent: true });
  telemetry.track('waits');
  pauseTelemetryForSignOut();
  telemetry.track('after');
  telemetry.flush();
  expect(queued()).toContain('waits');
  expect(queued()).not.toContain('after');
});

test('everything that waits goes out in batches; a refused one is dropped, a failed one is tried again later', async () => {
  await reconcileTelemetryConsent({ consent: true });
  await flushTelemetryNow();
  await vi.waitFor(() => expect(queued()).toEqual([]));
  post.mockClear();
  const fill = (count: number) => {
    const events = Array.from({ length: count }, () => ({ type: 'event', name: 'e', timestamp: '', payload: '{}' }));
    app.device.telemetry.enqueueBatch(JSON.stringify(events));
  };

  fill(450);
  await flushTelemetryNow();
  expect(post.mock.calls.map(([{ events }]) => events.length)).toEqual([200, 200, 50]);

  fill(3);
  post.mockRejectedValueOnce(Object.assign(new Error('too large'), { status: 413 }));
  await flushTelemetryNow();
  expect(queued()).toEqual([]);

  vi.useFakeTimers({ toFake: ['Date'] });
  fill(3);
  post.mockClear();
  post.mockRejectedValue(Object.assign(new Error('busy'), { status: 503 }));
  for (const wait of [0, 999, 1, 4999, 1]) {
    vi.setSystemTime(Date.now() + wait);
    await flushTelemetryNow();
  }
  expect(post).toHaveBeenCalledTimes(3);
  expect(queued()).toHaveLength(3);
  vi.useRealTimers();
});
