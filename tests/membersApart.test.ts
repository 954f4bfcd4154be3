import { describe, expect, test } from 'vitest';
import type { Task } from '../src/db/records';
import { AddedFiles } from './phoneFiles';
import { type Line, onEachNet, PEOPLE, type Phone, type PhoneNet } from './phonesApart';

// Anna lets Bruno into a list, takes the right to write there away and gives it back, while both write there on phones
// whose connections break. In the end every word that nobody has replaced stands somewhere, and whoever is in the list sees
// all of it. SEED repeats a run that failed, RUNS asks for more of them.

const SEEDS = process.env.SEED
  ? [Number(process.env.SEED)]
  : Array.from({ length: Number(process.env.RUNS ?? 10) }, (_, index) => index + 1);
const ROUNDS = 4;
const STEPS = 40;
const DAY = '2026-03-10';

let state = 1;
function below(limit: number): number {
  state = (Math.imul(state, 1103515245) + 12345) & 0x7fffffff;
  return Math.floor((state / 2 ** 31) * limit);
}
const pick = <Item>(items: readonly Item[]): Item => items[below(items.length)];

let net: PhoneNet;
onEachNet((fresh) => {
  net = fresh;
});

let made = 0;
const nextId = () => `00000000-0000-4000-8000-${String(++made).padStart(12, '0')}`;

/** What was written in each row, and which of it somebody has replaced. */
class Words {
  private readonly texts = new Map<string, Map<string, boolean>>();
  private readonly deleted = new Set<string>();

  write(id: string, text: string, shown?: string): void {
    const texts = this.texts.get(id) ?? new Map();
    this.texts.set(id, texts);
    if (shown) texts.set(shown, true);
    texts.set(text, false);
  }
  remove = (id: string) => this.deleted.add(id);

  /** Of two texts written apart one can stay. */
  expectIn(stored: ReadonlySet<string>): void {
    for (const [id, texts] of this.texts) {
      if (this.deleted.has(id)) continue;
      const last = [...texts].filter(([, isReplaced]) => !isReplaced).map(([text]) => text);
      expect(
        last.some((text) => stored.has(text)),
        `${id}: ${last}`,
      ).toBe(true);
    }
  }
}

const tasksOf = (phone: Phone): Task[] =>
  Object.values(phone.store.getState().tasks.tasks)
    .flat()
    .toSorted((one, other) => (one.id < other.id ? -1 : 1));

async function change(phone: Phone, listId: string, words: Words): Promise<void> {
  if (!phone.store.getState().lists.lists.some(({ id }) => id === listId)) return;
  const tasks = tasksOf(phone).filter((task) => task.listId === listId);
  const text = `text ${++made}`;
  if (tasks.length < 3 || below(4) === 0) {
    const id = nextId();
    words.write(id, text);
    const assigneeUserIds = Object.values(PEOPLE).filter(() => below(2));
    return phone.dispatch('tasks/addTask', { id, dateString: DAY, text, listId, assigneeUserIds });
  }
  const task = pick(tasks);
  const { id, dateString } = task;
  // It comes back as the screen shows it, and may meet what others have made of it.
  if (phone.db.runSync('SELECT deletedAt FROM tasks WHERE id = ?', [id]).rows[0].deletedAt) words.remove(id);
  const what = below(10);
  if (what < 5) {
    words.write(id, text, task.text);
    return phone.dispatch('tasks/updateTask', { ...task, text });
  }
  if (what < 7) return phone.dispatch('tasks/setTaskCompleted', { id, dateString, completed: !task.completed });
  if (what < 8) return phone.dispatch('tasks/setTaskAssignees', { id, dateString, assigneeUserIds: [PEOPLE.bruno] });
  await phone.dispatch('tasks/removeTask', { id, dateString });
  if (below(2)) await phone.dispatch('tasks/restoreTask', task);
  else words.remove(id);
}

async function changeFiles(phone: Phone, listId: string, files: AddedFiles): Promise<void> {
  const tasks = tasksOf(phone).filter((task) => task.listId === listId);
  if (!tasks.length) return;
  const { id } = pick(tasks);
  if (below(3)) await files.add(phone, id);
  else await files.remove(phone, id, { undo: below(2) === 0 });
}

async function storedIn(phone: Phone, where = '') {
  const rows = await phone.db.rows(
    `SELECT id, text, dateString, completed, assigneeUserIds FROM tasks WHERE deletedAt IS NULL ${where} ORDER BY id`,
  );
  return rows.map((row) => JSON.stringify(row));
}

test.each(SEEDS)('what a member writes is never lost (SEED=%i)', async (seed) => {
  state = seed * 7919;
  made = 0;
  const phones = [await net.addPhone(), await net.addPhone(180_000), await net.addPhone(-240_000, PEOPLE.bruno)];
  const listId = nextId();
  await phones[0].dispatch('lists/addList', { id: listId, list: 'Home', color: '#7BA5FF', sortKey: 'a9' });
  await phones[0].sync('push');
  const settle = async () => {
    for (const phone of phones) phone.line = () => 'open';
    for (let round = 0; round < 4; round++) for (const phone of phones) await phone.sync('push', 'pull');
    for (const phone of phones) {
      await phone.show();
      expect(await phone.unsent()).toBe(0);
    }
  };

  const words = new Words();
  const files = new AddedFiles(true);
  for (let round = 0; round < ROUNDS; round++) {
    const isIn = below(3) > 0;
    net.setRole(listId, isIn ? 'editor' : null);
    await settle();
    const inside = phones.filter(({ session }) => isIn || session.accountId === PEOPLE.anna);
    const held = await Promise.all(inside.map((phone) => storedIn(phone, `AND listId = '${listId}'`)));
    for (const other of held) expect(other).toEqual(held[0]);
    const everywhere = (
      await Promise.all(phones.map((phone) => phone.db.rows('SELECT text FROM tasks WHERE deletedAt IS NULL')))
    ).flat();
    words.expectIn(new Set(everywhere.map(({ text }) => text)));
    await files.expectKept(phones);

    for (const phone of phones) phone.line = (): Line => (below(4) ? 'open' : pick(['cut', 'answer lost']));
    for (let step = 0; step < STEPS; step++) {
      net.now += 1 + below(3000);
      const phone = pick(phones);
      const what = below(24);
      if (what >= 20) await changeFiles(phone, listId, files);
      else if (what < 12) await change(phone, listId, words);
      else if (what < 17) {
        if (below(2)) phone.meanwhile = { steps: below(40), act: () => change(phone, listId, words) };
        await phone.sync('push', 'pull');
        phone.meanwhile = null;
      } else if (what < 18) await pick([() => phone.show(), () => phone.restart(), () => phone.signInAnew()])();
      else net.setRole(listId, pick(['editor', 'viewer', null]));
    }
  }
});

test('who was put out while an edit waited sees the task again when let in', async () => {
  const [anna, bruno] = [await net.addPhone(), await net.addPhone(0, PEOPLE.bruno)];
  const [listId, id] = [nextId(), nextId()];
  await anna.dispatch('lists/addList', { id: listId, list: 'Home', color: '#7BA5FF', sortKey: 'a9' });
  await anna.dispatch('tasks/addTask', { id, dateString: DAY, text: 'Paint', listId });
  await anna.sync('push');
  net.setRole(listId, 'editor');
  await bruno.sync('pull');
  await bruno.show();
  net.now += 1000;
  await bruno.dispatch('tasks/setTaskList', { id, dateString: DAY, listId });
  net.now += 1000;
  net.setRole(listId, null);
  await bruno.sync('pull');
  net.setRole(listId, 'editor');
  await bruno.sync('push', 'pull');
  expect(await bruno.db.row('tasks', id)).toMatchObject({ text: 'Paint', deletedAt: null });
});

describe('what a member writes stays', () => {
  const listId = nextId();
  const tasks = Array.from({ length: 12 }, (_, index) => ({ id: nextId(), dateString: DAY, text: `Paint ${index}` }));
  const [task] = tasks;
  const textsOf = async (phone: Phone) =>
    (await phone.db.rows('SELECT text FROM tasks WHERE deletedAt IS NULL')).map(({ text }) => text);

  /** Bruno may write in Anna's list, and sees her tasks. His clock is slow, unless told otherwise. */
  async function meet(clockError = -240_000): Promise<[anna: Phone, bruno: Phone]> {
    const [anna, bruno] = [await net.addPhone(), await net.addPhone(clockError, PEOPLE.bruno)];
    await anna.dispatch('lists/addList', { id: listId, list: 'Home', color: '#7BA5FF', sortKey: 'a9' });
    for (const each of tasks) await anna.dispatch('tasks/addTask', { ...each, listId });
    await anna.sync('push');
    net.setRole(listId, 'editor');
    await bruno.sync('pull');
    await bruno.show();
    net.now += 1000;
    return [anna, bruno];
  }

  /** The first requests get through. */
  const cutAfter = (count: number) => (): Line => (count-- > 0 ? 'open' : 'cut');

  test.each([
    { requests: 2, shows: true },
    { requests: 2, shows: false },
    { requests: 9, shows: false },
  ])(
    'right after a refusal (the screen follows: $shows, answered requests: $requests)',
    async ({ requests, shows }) => {
      const [anna, bruno] = await meet();
      net.setRole(listId, 'viewer');
      await bruno.dispatch('tasks/updateTask', { ...task, listId, text: 'Refused' });
      bruno.line = cutAfter(requests);
      await bruno.sync('push', 'pull');
      if (shows) await bruno.show();
      await bruno.dispatch('tasks/updateTask', { ...task, listId, text: 'Later' });
      await anna.dispatch('tasks/updateTask', { ...task, listId, time: `${DAY}T12:00:00.000Z` });
      await anna.sync('push');
      net.setRole(listId, 'editor');
      bruno.line = () => 'open';
      await bruno.sync('push', 'pull');
      await anna.sync('pull');
      expect(await textsOf(anna)).toContain('Later');
    },
  );

  test('beside what others change before the screen has followed a refusal', async () => {
    const [anna, bruno] = await meet(240_000);
    net.setRole(listId, 'viewer');
    await bruno.dispatch('tasks/updateTask', { ...task, listId, text: 'Refused' });
    await bruno.sync('push', 'pull');
    net.setRole(listId, 'editor');
    net.now += 1000;
    await bruno.dispatch('tasks/updateTask', { ...task, listId, text: 'Later' });
    const time = `${DAY}T12:00:00.000Z`;
    await anna.dispatch('tasks/updateTask', { ...task, listId, time });
    await anna.sync('push');
    await bruno.sync('pull', 'push');
    await anna.sync('pull');
    for (const phone of [anna, bruno])
      expect(await phone.db.row('tasks', task.id)).toMatchObject({ text: 'Later', time });
  });

  test('while the list is being taken away', async () => {
    const [, bruno] = await meet();
    net.setRole(listId, null);
    bruno.line = cutAfter(1);
    await bruno.sync('pull');
    for (const each of tasks) await bruno.dispatch('tasks/updateTask', { ...each, listId, text: `${each.text} red` });
    bruno.line = () => 'open';
    await bruno.sync('pull', 'push');
    expect(await textsOf(bruno)).toEqual(expect.arrayContaining(tasks.map(({ text }) => `${text} red`)));
  });

  test('while the list is taken away, to be given back before the words have gone', async () => {
    const [, bruno] = await meet();
    net.setRole(listId, null);
    const text = 'Paint it red';
    // The rows have gone by then, which the screen has yet to show.
    bruno.meanwhile = { steps: 56, act: () => bruno.dispatch('tasks/updateTask', { ...task, listId, text }) };
    await bruno.sync('pull');
    net.setRole(listId, 'editor');
    await bruno.sync('push', 'pull');
    expect(await textsOf(bruno)).toContain(text);
  });

  test.each([0, 2])('in a new task that had arrived without an answer (requests after it: %i)', async (requests) => {
    const [, bruno] = await meet();
    const added = { id: nextId(), dateString: DAY, listId };
    await bruno.dispatch('tasks/addTask', { ...added, text: 'Varnish' });
    bruno.line = () => 'answer lost';
    await bruno.sync('push');
    net.setRole(listId, null);
    bruno.line = cutAfter(requests);
    await bruno.sync('push', 'pull');
    await bruno.dispatch('tasks/updateTask', { ...added, text: 'Varnish twice' });
    bruno.line = () => 'open';
    await bruno.sync('push', 'pull');
    expect(await textsOf(bruno)).toContain('Varnish twice');
  });

  test.each([
    { added: 'beside new words', text: 'Red' },
    { added: 'to a task that he left as it was', text: task.text },
  ])('with the file that was added $added while the right ended', async ({ text }) => {
    const [anna, bruno] = await meet();
    const files = new AddedFiles(true);
    bruno.line = () => 'cut';
    if (text !== task.text) await bruno.dispatch('tasks/updateTask', { ...task, listId, text });
    await files.add(bruno, task.id);
    net.setRole(listId, null);
    bruno.line = () => 'open';
    await bruno.sync('push', 'pull');
    await files.expectKept([anna, bruno]);
    expect(await textsOf(bruno)).toEqual([text]);
  });

  test('in a copy alone when the list is given back before all of it had gone', async () => {
    const [anna, bruno] = await meet();
    const last = tasks.at(-1)!;
    const files = new AddedFiles(true);
    bruno.line = () => 'cut';
    await bruno.dispatch('tasks/setTaskCompleted', { ...last, completed: true });
    await files.add(bruno, last.id);
    net.setRole(listId, null);
    bruno.line = cutAfter(1);
    await bruno.sync('pull');
    net.setRole(listId, 'editor');
    bruno.line = () => 'open';
    await bruno.sync('pull', 'push');
    await anna.sync('pull');
    await files.expectKept([anna, bruno]);
    const rows = await Promise.all([anna, bruno].map((phone) => phone.db.row('tasks', last.id)));
    expect(rows[1]).toMatchObject({ text: last.text, completed: rows[0]!.completed, deletedAt: null });
  });

  test.each([
    { sent: 'nothing of it', requests: 0 },
    { sent: 'the text', requests: 2 },
    { sent: 'all but the last word of it', requests: 5 },
  ])('with the file that was added to a note while the right ended, when $sent had been sent', async ({ requests }) => {
    const [anna, bruno] = await meet();
    const files = new AddedFiles(true);
    const note = { id: nextId(), dateString: DAY };
    await anna.dispatch('notes/addNote', { ...note, title: 'Colours', listId });
    await anna.sync('push');
    await bruno.sync('pull');
    await bruno.show();
    bruno.line = () => 'cut';
    const id = await files.addToNote(bruno, note.id);
    bruno.line = cutAfter(requests);
    net.now += 60_000;
    await bruno.sync('push');
    net.setRole(listId, null);
    bruno.line = () => 'open';
    await bruno.sync('push', 'pull', 'push');
    await files.expectKept([bruno]);
    expect(await bruno.db.rows(`SELECT body FROM notes WHERE deletedAt IS NULL AND body LIKE '%${id}%'`)).toHaveLength(
      1,
    );
  });
});
