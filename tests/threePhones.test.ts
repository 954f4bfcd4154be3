import { setTimeout as wait } from 'node:timers/promises';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { WebSocket } from 'ws';
import { ServiceProcess } from '../service/serviceProcess';
import { PASSWORD } from '../service/testDevice';
import type { Task } from '../src/db/records';
import { newId } from '../src/lib/ids';
import { openLine } from './cuttableLine';
import type { SyncedPhone } from './syncedPhone';

// Three phones of one user edit at random while their connections break and the service dies and comes back. Whatever a
// phone showed stays, unless a later edit replaced it, and in the end all hold the same rows.

const EDITING_MS = Number(process.env.EDITING_MS ?? 3000);
const TODAY = new Date().toLocaleDateString('sv');
const SEED = Number(process.env.SEED ?? Math.floor(Math.random() * 1e6));

let state = SEED;
/** A number from 0 up to `limit`, the same ones for the same seed. */
function below(limit: number): number {
  state = (Math.imul(state, 1103515245) + 12345) & 0x7fffffff;
  return Math.floor((state / 2 ** 31) * limit);
}
const pick = <Item>(items: readonly Item[]): Item => items[below(items.length)];

let service: ServiceProcess;
let lines: Array<Awaited<ReturnType<typeof openLine>>>;
let phones: SyncedPhone[];

/**
 * What each task must say in the end, "deleted" included. Who edits a task that another phone has deleted may lose that
 * edit or bring the task back, whichever reaches the service first; then only the phones must agree.
 */
const shown = new Map<string, { text: string; completed: boolean } | 'deleted' | 'disputed'>();
const tasksOf = (phone: SyncedPhone): Task[] => Object.values(phone.getState().tasks.tasks).flat();

function editTask(phone: SyncedPhone): void {
  const tasks = tasksOf(phone);
  if (tasks.length < 5 || below(5) === 0) {
    const id = newId();
    phone.dispatch({ type: 'tasks/addTask', payload: { id, text: `New ${below(1000)}`, dateString: TODAY } });
    shown.set(id, { text: tasksOf(phone).find((task) => task.id === id)!.text, completed: false });
    return;
  }
  const task = pick(tasks);
  const { id, dateString, text, listId } = task;
  const what = below(10);
  if (what === 0) phone.dispatch({ type: 'tasks/removeTask', payload: { id, dateString } });
  else if (what < 4)
    phone.dispatch({ type: 'tasks/setTaskCompleted', payload: { id, dateString, completed: !task.completed } });
  else if (what < 5) phone.dispatch({ type: 'tasks/setTaskPinned', payload: { id, dateString, pinned: !task.pinned } });
  else
    phone.dispatch({
      type: 'tasks/updateTask',
      payload: { id, dateString, text: `${text.slice(0, 20)} ${below(1000)}`, listId },
    });

  const before = shown.get(id)!;
  const now = tasksOf(phone).find((one) => one.id === id);
  if (typeof before === 'string') shown.set(id, 'disputed');
  else if (!now) shown.set(id, 'deleted');
  // Completing has a clock of its own: an edit of the text leaves alone what another phone completed meanwhile.
  else shown.set(id, { text: now.text, completed: what < 4 ? !!now.completed : before.completed });
}

function editOther(phone: SyncedPhone): void {
  const notes = Object.values(phone.getState().notes.notes).flat();
  const { lists } = phone.getState().lists;
  if (below(2))
    phone.dispatch({ type: 'lists/updateList', payload: { id: pick(lists).id, list: `List ${below(1000)}` } });
  else if (notes.length < 3)
    phone.dispatch({ type: 'notes/addNote', payload: { id: newId(), title: 'Note', dateString: TODAY } });
  else phone.dispatch({ type: 'notes/updateNoteTitle', payload: { ...pick(notes), title: `Note ${below(1000)}` } });
}

beforeAll(async () => {
  vi.stubGlobal('WebSocket', WebSocket);
  // The engine tells of every disturbance.
  for (const level of ['info', 'warn'] as const) vi.spyOn(console, level).mockImplementation(() => {});
  service = await ServiceProcess.build();
  await service.start();
  lines = await Promise.all([0, 1, 2].map(() => openLine(() => service.port)));
  phones = [];
  for (const { port } of lines) {
    vi.resetModules();
    const { openSyncedPhone } = await import('./syncedPhone');
    phones.push(await openSyncedPhone(`http://localhost:${port}/api/v1`));
  }
}, 60_000);

afterAll(async () => {
  for (const phone of phones) phone.stop();
  await Promise.all(lines.map((line) => line.close()));
  await service.remove();
  vi.unstubAllGlobals();
});

/** Kills the service again and again; ends with one that runs. */
async function disturbService(until: number): Promise<void> {
  while (Date.now() < until) {
    await wait(500 + below(1000));
    await service.kill();
    await wait(below(200));
    await service.start();
  }
}

async function editUntil(end: number): Promise<void> {
  while (Date.now() < end) {
    const at = below(phones.length);
    const what = below(100);
    if (what < 3) lines[at].cut();
    else if (what < 8) lines[at].mend();
    else if (what < 12) void phones[at].syncNow('both');
    else if (what < 30) editOther(phones[at]);
    else editTask(phones[at]);
    // No two edits in one millisecond, or neither is the later one.
    await wait(2 + below(12));
  }
}

const COMPARED = {
  tasks: 'id, text, dateString, listId, completed, completedDate, pinned, sortKey, updatedDate',
  notes: 'id, title, body, dateString, listId, sortKey, updatedDate',
  lists: 'id, list, color, sortKey',
};

async function contentsOf(phone: SyncedPhone) {
  const tables = Object.entries(COMPARED).map(async ([table, columns]) => [
    table,
    await phone.rows(`SELECT ${columns} FROM ${table} WHERE deletedAt IS NULL ORDER BY id`),
  ]);
  return Object.fromEntries(await Promise.all(tables));
}

test(`nothing shown is lost and all phones end alike (SEED=${SEED})`, { timeout: EDITING_MS + 30_000 }, async () => {
  await phones[0].signUp('anna', PASSWORD);
  await phones[1].signIn('anna', PASSWORD);
  await phones[2].signIn('anna', PASSWORD);

  const end = Date.now() + EDITING_MS;
  await Promise.all([editUntil(end), disturbService(end)]);

  for (const line of lines) line.mend();
  for (let round = 0; round < 2; round++)
    for (const phone of phones)
      await vi.waitFor(async () => {
        await phone.syncNow('both');
        expect(await phone.unsent()).toBe(0);
      }, 5000);

  const [first, ...others] = await Promise.all(phones.map(contentsOf));
  for (const other of others) expect(other).toEqual(first);
  const expected = [...shown].filter(([, task]) => task !== 'disputed');
  expect(expected.length).toBeGreaterThan(10);
  for (const phone of phones)
    await vi.waitFor(() => {
      const tasks = new Map(tasksOf(phone).map(({ id, text, completed }) => [id, { text, completed }]));
      expect(expected.map(([id]) => [id, tasks.get(id) ?? 'deleted'])).toEqual(expected);
    });
});
