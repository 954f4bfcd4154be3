import { AsyncLocalStorage } from 'node:async_hooks';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { WebSocket } from 'ws';
import { PASSWORD } from '../service/testDevice';
import { testService } from '../service/testService';
import { newId } from '../src/lib/ids';
import type { SyncedPhone } from './syncedPhone';

// Two phones of one user have clocks that are days apart. They write in turn, while requests get lost on their way to the
// service and answers on their way back. Nobody's text may give way to the one that it was written over, no undo may be
// undone, and in the end both phones hold the same. SEED repeats a run that failed.

const SEED = Number(process.env.SEED ?? Math.floor(Math.random() * 1e6));
const STEPS = 400;
const DAY_MS = 86_400_000;
const CLOCKS = [-2 * DAY_MS, 3 * DAY_MS];
const TODAY = new Date().toLocaleDateString('sv');

let state = SEED;
/** A number from 0 up to `limit`, the same ones for the same seed. */
function below(limit: number): number {
  state = (Math.imul(state, 1103515245) + 12345) & 0x7fffffff;
  return Math.floor((state / 2 ** 31) * limit);
}
const pick = <Item>(items: readonly Item[]): Item => items[below(items.length)];

/** How far the clock of the phone is off whose code is running; the service's is right. */
const clockOffset = new AsyncLocalStorage<number>();
const RealDate = Date;
class PhoneDate extends RealDate {
  constructor(...given: [] | [number | string]) {
    super(...((given.length ? given : [PhoneDate.now()]) as [number]));
  }
  static override now = () => RealDate.now() + (clockOffset.getStore() ?? 0);
}

const service = testService();
let phones: SyncedPhone[];
let isLossy = true;
const on = <Result>(phone: SyncedPhone, run: () => Result) => clockOffset.run(CLOCKS[phones.indexOf(phone)], run);

beforeAll(async () => {
  for (const level of ['info', 'warn'] as const) vi.spyOn(console, level).mockImplementation(() => {});
  vi.stubGlobal('WebSocket', WebSocket);
  phones = [];
  for (const offset of CLOCKS) {
    vi.resetModules();
    const { openSyncedPhone } = await import('./syncedPhone');
    phones.push(await clockOffset.run(offset, () => openSyncedPhone(`http://localhost:${service.port}/api/v1`)));
  }
  vi.stubGlobal('Date', PhoneDate);
  await on(phones[0], () => phones[0].signUp('anna', PASSWORD));
  await on(phones[1], () => phones[1].signIn('anna', PASSWORD));
  // They sync when the test says so.
  for (const phone of phones) phone.stop();

  const send = fetch;
  vi.stubGlobal('fetch', async (...request: Parameters<typeof fetch>) => {
    const fate = isLossy ? below(8) : 7;
    if (fate === 0) throw new TypeError('The request got lost');
    const answer = await send(...request);
    if (fate === 1) throw new TypeError('The answer got lost');
    return answer;
  });
});
afterAll(() => {
  for (const phone of phones) phone.stop();
  vi.unstubAllGlobals();
});

/** Texts that somebody has written over while they stood on the screen. */
const replaced = new Set<string>();
/** An undo counts as a change as well, and may be the later one. */
const restored = new Set<string>();
let words = 0;
const newText = () => `Text ${++words}`;

const tasksOf = (phone: SyncedPhone) => Object.values(phone.getState().tasks.tasks).flat();
const notesOf = (phone: SyncedPhone) => Object.values(phone.getState().notes.notes).flat();

function write(phone: SyncedPhone): void {
  const [tasks, notes, text] = [tasksOf(phone), notesOf(phone), newText()];
  const { lists } = phone.getState().lists;
  const kind = below(4);
  if (tasks.length < 4) phone.dispatch({ type: 'tasks/addTask', payload: { id: newId(), text, dateString: TODAY } });
  else if (notes.length < 2)
    phone.dispatch({ type: 'notes/addNote', payload: { id: newId(), title: text, dateString: TODAY } });
  else if (kind === 0) {
    const { id, title, dateString } = pick(notes);
    replaced.add(title);
    phone.dispatch({ type: 'notes/updateNoteTitle', payload: { id, dateString, title: text } });
  } else if (kind === 1) {
    const { id, list } = pick(lists);
    replaced.add(list);
    phone.dispatch({ type: 'lists/updateList', payload: { id, list: text } });
  } else {
    const task = pick(tasks);
    replaced.add(task.text);
    phone.dispatch({ type: 'tasks/updateTask', payload: { ...task, text } });
  }
}

/** Until the store shows what came, its texts are older than those that they would be written over. */
async function sync(phone: SyncedPhone): Promise<void> {
  await phone.syncNow('push');
  await phone.pullIntoStore();
}

/** The undo may come before or after the service has heard of the delete. */
async function deleteAndUndo(phone: SyncedPhone): Promise<void> {
  const task = pick(tasksOf(phone));
  if (!task) return;
  phone.dispatch({ type: 'tasks/removeTask', payload: task });
  if (below(2)) await sync(phone);
  phone.dispatch({ type: 'tasks/restoreTask', payload: task });
  restored.add(task.text);
}

const textsOf = (phone: SyncedPhone) =>
  phone.rows(
    ['tasks', 'notes', 'lists']
      .map(
        (table, index) =>
          `SELECT id, ${['text', 'title', 'list'][index]} AS text FROM ${table} WHERE deletedAt IS NULL`,
      )
      .join(' UNION ALL '),
  );

test(`the last text stays, however the clocks stand (SEED=${SEED})`, async () => {
  for (let step = 0; step < STEPS; step++) {
    const phone = pick(phones);
    const what = below(10);
    await on(phone, () => (what < 4 ? sync(phone) : what < 5 ? deleteAndUndo(phone) : write(phone)));
  }

  isLossy = false;
  for (const phone of [...phones, ...phones])
    await vi.waitFor(async () => {
      await on(phone, () => phone.syncNow('both'));
      expect(await phone.unsent()).toBe(0);
    });
  const [first, second] = await Promise.all(phones.map(textsOf));
  expect(first.length).toBeGreaterThan(8);
  expect(second.sort((a, b) => (a.id < b.id ? -1 : 1))).toEqual(first.sort((a, b) => (a.id < b.id ? -1 : 1)));
  expect(first.filter(({ text }) => replaced.has(text) && !restored.has(text))).toEqual([]);
});
