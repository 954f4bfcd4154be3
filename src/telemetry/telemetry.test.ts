import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { provideDevice } from '../platform/device';
import { drainCountersFromYesterday } from './dayCounters';
import { timedDb } from './dbTiming';
import { scrubPaths } from './pathScrubber';
import { telemetry } from './telemetry';

const store = {
  startSession: vi.fn(() => 's1'),
  setEnabled: vi.fn(),
  enqueueBatch: vi.fn(),
  enqueue: vi.fn(),
  writeCrash: vi.fn(),
  incrementCounter: vi.fn(),
  drainCounters: vi.fn(() => '[]'),
};

provideDevice({
  telemetry: store,
  utils: { getAppGroupPath: () => '/data/app/files/group', fsAttachmentsRoot: () => '/data/app/files' },
  info: { appVersion: '1.0', buildNumber: '7', bundleId: 'tolvo', osVersion: '14', model: 'Phone' },
  locale: { languageTags: () => ['lt-LT'] },
} as never);

const batches = () => store.enqueueBatch.mock.calls.flatMap(([json]) => JSON.parse(json as never));

beforeEach(() => {
  vi.useFakeTimers();
  vi.clearAllMocks();
  telemetry.setEnabled(false);
});
afterEach(() => {
  vi.useRealTimers();
});

test('nothing is recorded before the user has agreed', () => {
  const build = vi.fn(() => ({}));
  telemetry.track('nav.screen_view');
  telemetry.trackLazy('nav.screen_view', build);
  telemetry.trackError(new Error('x'));
  telemetry.emitCrash('crash.script.uncaught', new Error('x'), true);
  telemetry.count('task.create');
  vi.advanceTimersByTime(1000);

  expect(build).not.toHaveBeenCalled();
  for (const call of [store.enqueueBatch, store.writeCrash, store.incrementCounter])
    expect(call).not.toHaveBeenCalled();
});

test('a session that cannot start keeps recording off; the next try can succeed', () => {
  store.startSession.mockImplementationOnce(() => {
    throw new Error('native');
  });
  telemetry.bootstrap({ clientId: 'c1' });
  telemetry.track('a');
  telemetry.bootstrap({ clientId: 'c1', userId: 'u1' });
  telemetry.track('b', { clientId: 'forged' });
  telemetry.flush();

  expect(batches()).toHaveLength(1);
  expect(JSON.parse(batches()[0].payload)).toEqual({ clientId: 'c1', sessionId: 's1', userId: 'u1' });
});

test('a burst goes out in one call and loses its oldest records past 200', () => {
  telemetry.bootstrap({ clientId: 'c1' });
  for (let i = 0; i < 201; i++) telemetry.track('burst', { i });
  vi.advanceTimersByTime(99);
  expect(store.enqueueBatch).not.toHaveBeenCalled();
  vi.advanceTimersByTime(1);

  expect(store.enqueueBatch).toHaveBeenCalledTimes(1);
  expect(batches()).toHaveLength(200);
  expect(JSON.parse(batches()[0].payload).i).toBe(1);
});

test('a fatal crash is stored before the call returns', () => {
  telemetry.bootstrap({ clientId: 'c1' });
  telemetry.emitCrash('crash.script.uncaught', 'thrown text', true);

  const payload = JSON.parse(store.writeCrash.mock.calls[0][2] as never);
  expect(payload).toMatchObject({ message: 'thrown text', fatal: true, breadcrumbs: [] });
  expect(payload).not.toHaveProperty('stack');
});

test('a text that could not be parsed is not told', () => {
  telemetry.bootstrap({ clientId: 'c1' });
  for (const text of ['Dinner with Anna', `{"title": "Dinner with "Anna"", "body": "${'x'.repeat(100)}"}`])
    try {
      JSON.parse(text);
    } catch (error) {
      telemetry.trackError(error);
    }
  telemetry.flush();
  expect(batches()).toHaveLength(2);
  expect(JSON.stringify(batches())).not.toMatch(/Dinner|Anna|xxx/);
});

test('the longer of two nested device paths is replaced first', () => {
  expect(scrubPaths('at /data/app/files/group/x.js and /data/app/files/y.js')).toBe('at <doc>/x.js and <doc>/y.js');
});

test('a timed call starts at once and passes its failure through', async () => {
  const operation = vi.fn(() => Promise.reject(new Error('locked')));
  const timed = timedDb('logChange', operation);
  expect(operation).toHaveBeenCalled();
  await expect(timed).rejects.toThrow('locked');
});

test('counters of past days become events; damaged ones are passed over', async () => {
  telemetry.bootstrap({ clientId: 'c1' });
  store.drainCounters.mockReturnValueOnce(
    JSON.stringify([
      { name: 'task.create', value: '3' },
      { name: 'task.create', value: 3, dateString: '2026-01-01' },
    ]),
  );
  await drainCountersFromYesterday();
  telemetry.flush();
  expect(batches().map((event) => [event.name, JSON.parse(event.payload).value])).toEqual([['counter.task.create', 3]]);
});
