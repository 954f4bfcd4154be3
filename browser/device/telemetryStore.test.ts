import { expect, test } from 'vitest';
import { memoryStorage } from '../../tests/memoryStorage';
import { createTelemetryStore } from './telemetryStore';

const record = (name: string, payload = '{}') => ({ type: 'event', name, timestamp: '', payload, priority: 0 });
const namesOf = (json: string) => JSON.parse(json).map(({ name }: { name: string }) => name);

test('records outlast the page and stay until they are marked as sent', () => {
  const storage = memoryStorage();
  createTelemetryStore(storage).enqueueBatch(JSON.stringify(Array.from({ length: 12 }, (_, n) => record(`r${n}`))));

  const store = createTelemetryStore(storage);
  expect(namesOf(store.drain(3))).toEqual(['r0', 'r1', 'r2']);
  const [first, second] = JSON.parse(store.drain(2));
  store.bumpAttempts(`${first.id},${second.id}`);
  store.markUploaded(String(first.id));
  store.enqueue('event', 'r12', '', '{}', 0);
  expect(namesOf(createTelemetryStore(storage).drain(100))).toEqual(Array.from({ length: 12 }, (_, n) => `r${n + 1}`));
});

test.each([
  { limit: 'in number', count: 2001, payload: '{}' },
  { limit: 'in length', count: 25, payload: 'x'.repeat(90_000) },
])('the oldest records go when there are too many $limit', ({ count, payload }) => {
  const storage = memoryStorage();
  const store = createTelemetryStore(storage);
  for (let n = 0; n < count; n++) store.enqueue('event', `r${n}`, '', payload, 0);
  const names = namesOf(store.drain(count));
  expect(names.length).toBeLessThan(count);
  expect(names.at(0)).toBe(`r${count - names.length}`);
  expect(names.at(-1)).toBe(`r${count - 1}`);
});

test('a crash report is found at the next start and then waits in the queue', () => {
  const storage = memoryStorage();
  createTelemetryStore(storage).writeCrash('crash.script.uncaught', '', '{"fatal":true}');

  const store = createTelemetryStore(storage);
  expect(namesOf(store.drain(10))).toEqual([]);
  expect(namesOf(store.drainCrashes())).toEqual(['crash.script.uncaught']);
  expect(namesOf(store.drain(10))).toEqual(['crash.script.uncaught']);
  expect(store.drainCrashes()).toBe('[]');
});

test('counters leave the store once their day is over', () => {
  const store = createTelemetryStore(memoryStorage());
  store.incrementCounter('task.create', 1, '2026-12-21');
  store.incrementCounter('task.create', 2, '2026-12-21');
  store.incrementCounter('task.create', 5, '2026-12-22');

  const yesterday = { name: 'task.create', value: 3, dateString: '2026-12-21' };
  const today = { name: 'task.create', value: 5, dateString: '2026-12-22' };
  expect(JSON.parse(store.readCounters())).toEqual([yesterday, today]);
  expect(JSON.parse(store.drainCounters('2026-12-22'))).toEqual([yesterday]);
  expect(JSON.parse(store.readCounters())).toEqual([today]);
});
