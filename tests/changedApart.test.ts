import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { Note, Task } from '../src/db/records';
import { newId } from '../src/lib/ids';
import { type Phone, PhoneNet } from './phonesApart';

// Two phones change the same row before they hear of each other.

const DAY = '2026-03-10';
let net: PhoneNet;
let a: Phone;
let b: Phone;

beforeEach(async () => {
  vi.useFakeTimers({ toFake: ['Date'] });
  vi.spyOn(console, 'info').mockImplementation(() => {});
  net = new PhoneNet();
  [a, b] = [await net.addPhone(), await net.addPhone()];
});
afterEach(() => {
  net.close();
  vi.useRealTimers();
  vi.restoreAllMocks();
});

test('x', async () => {
  const id = newId();
  await a.dispatch('tasks/addTask', { id, dateString: DAY, text: 'Call' });
  await a.sync('push', 'pull');
  await b.sync('push', 'pull');
  await b.show();
  net.now += 1000;
  await a.dispatch('tasks/updateTask', { id, dateString: DAY, text: 'Call home' });
  net.now += 1000;
  await b.dispatch('tasks/setTaskCompleted', { id, dateString: DAY, completed: true });
  await a.sync('push', 'pull');
  await b.sync('push', 'pull');
  await a.sync('push', 'pull');
  console.log(await a.db.row('tasks', id), await b.db.row('tasks', id), await a.unsent(), await b.unsent());
});
