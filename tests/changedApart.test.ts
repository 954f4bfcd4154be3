import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { removeListFromDatabase } from '../src/db/listRows';
import type { Bookmark, Note, Task } from '../src/db/records';
import { type Line, type Phone, PhoneNet } from './phonesApart';

// Three phones change everything at random while their connections break, their clocks run apart and days pass. Beside
// them stands a simple model: each field ends with the last change made to it. SEED repeats a run that failed.

const DAY_MS = 86_400_000;
const SEEDS = process.env.SEED
  ? [Number(process.env.SEED)]
  : Array.from({ length: Number(process.env.RUNS ?? 10) }, (_, index) => index + 1);
const ROUNDS = 4;
const STEPS = 45;

type Row = Partial<Task & Note & Bookmark> & { id: string; dateString: string };
const KINDS = ['tasks', 'notes', 'bookmarks'] as const;
type Kind = (typeof KINDS)[number];

/** What follows the row's clock; of a reminder the time stands for both fields. */
const FIELDS: Record<Kind, Array<keyof Row>> = {
  tasks: ['text', 'dateString', 'listId', 'time'],
  notes: ['title', 'body', 'dateString', 'listId'],
  bookmarks: ['label', 'dateString', 'listId'],
};
const STAMPED: Array<[field: keyof Row, stamp: keyof Row]> = [
  ['completed', 'completedUpdatedAt'],
  ['pinned', 'pinnedUpdatedAt'],
  ['sortKey', 'sortKeyUpdatedAt'],
  ['assigneeUserIds', 'assigneesUpdatedAt'],
  ['archivedDate', 'archivedUpdatedAt'],
];

let state = 1;
function below(limit: number): number {
  state = (Math.imul(state, 1103515245) + 12345) & 0x7fffffff;
  return Math.floor((state / 2 ** 31) * limit);
}
const pick = <Item>(items: readonly Item[]): Item => items[below(items.length)];
const textOf = (value: unknown) => JSON.stringify(value ?? null);

/** The versions of one field. Who changes it replaces the version that their phone shows; two may do so apart. */
class Versions {
  private replaced = new Map<string, boolean>();
  constructor(first: unknown) {
    this.replaced.set(textOf(first), false);
  }
  has = (value: unknown) => this.replaced.has(textOf(value));
  change(shown: unknown, value: unknown): void {
    this.replaced.set(textOf(shown), true);
    this.replaced.set(textOf(value), false);
  }
  last = () => [...this.replaced].filter(([, isReplaced]) => !isReplaced).map(([value]) => value);
}

interface Model {
  kind: Kind;
  fields: Map<keyof Row, Versions>;
  /** The newest stamp of each field that has one, and the values that were given with it. */
  stamped: Map<keyof Row, { stamp: string; values: Set<string> }>;
  /** The day on which each phone last saw the row, but for the days to which it moved by itself. */
  seenDay: Map<Phone, string>;
  changedBy: Set<Phone>;
  isDeleted: boolean;
}

let net: PhoneNet;
let phones: Phone[];
let models: Map<string, Model>;
let lists: string[];
let made = 0;

const bucketsOf = (phone: Phone, kind: Kind) =>
  (phone.store.getState()[kind] as unknown as Record<Kind, Record<string, Row[]>>)[kind];
const rowsOf = (phone: Phone, kind: Kind) => Object.values(bucketsOf(phone, kind)).flat();
const find = (phone: Phone, kind: Kind, id: string) => rowsOf(phone, kind).find((row) => row.id === id);

const modelOf = (kind: Kind, row: Row): Model => ({
  kind,
  fields: new Map(FIELDS[kind].map((field) => [field, new Versions(row[field])])),
  stamped: new Map(
    STAMPED.map(([field, stamp]) => [
      field,
      { stamp: (row[stamp] as string) ?? '', values: new Set([textOf(row[field])]) },
    ]),
  ),
  seenDay: new Map(phones.map((phone) => [phone, row.dateString])),
  changedBy: new Set(),
  isDeleted: false,
});

const isFinished = (row: Row) => !!row.completed || !!row.archivedDate;
const today = () => new Date(net.now).toISOString().slice(0, 10);

function noteSeenDays(phone: Phone): void {
  for (const [id, model] of models) {
    const row = find(phone, model.kind, id);
    // An open row of today may have got there by itself.
    if (!row || (!isFinished(row) && row.dateString === today())) continue;
    if (model.fields.get('dateString')!.has(row.dateString)) model.seenDay.set(phone, row.dateString);
  }
}

function follow(phone: Phone, model: Model, before: Row, after: Row): void {
  model.changedBy.add(phone);
  const days = model.fields.get('dateString')!;
  for (const [field, versions] of model.fields) {
    const isDay = field === 'dateString';
    const shown = isDay ? model.seenDay.get(phone) : before[field];
    // A row that went on to today by itself is done on that day.
    const isDoneHere = isDay && isFinished(after) && !isFinished(before) && !days.has(after.dateString);
    if (textOf(before[field]) !== textOf(after[field]) || isDoneHere) versions.change(shown, after[field]);
  }
  for (const [field, stampName] of STAMPED) {
    const stamp = (after[stampName] as string) ?? '';
    if (stamp === (before[stampName] ?? '')) continue;
    const known = model.stamped.get(field)!;
    if (stamp > known.stamp) model.stamped.set(field, { stamp, values: new Set([textOf(after[field])]) });
    else if (stamp === known.stamp) known.values.add(textOf(after[field]));
  }
}

/** Rows are picked in the order of their ids, which must be the same at each run of a seed. */
const nextId = () => `00000000-0000-4000-8000-${String(++made).padStart(12, '0')}`;
/** Another one each time, so that a list tells who chose it. */
const nextList = () => lists[++made % lists.length];
const laterDay = () => new Date(net.now + (20 + ++made) * DAY_MS).toISOString().slice(0, 10);
const text = () => `text ${++made}`;

const EDITS: Record<Kind, Array<(row: Row) => [action: string, changed: object]>> = {
  tasks: [
    (row) => ['updateTask', { ...row, text: text() }],
    (row) => ['updateTask', { ...row, newDateString: laterDay() }],
    (row) => ['updateTask', { ...row, time: new Date(net.now + ++made * 60_000).toISOString() }],
    (row) => ['updateTask', { ...row, text: text(), listId: nextList() }],
    () => ['setTaskList', { listId: nextList() }],
    (row) => ['setTaskCompleted', { completed: !row.completed }],
    (row) => ['setTaskPinned', { pinned: !row.pinned }],
    () => ['setTaskSortKey', { sortKey: `b${++made}V` }],
    (row) => [
      'setTaskAssignees',
      { assigneeUserIds: row.assigneeUserIds?.length ? [] : [phones[0].session.accountId] },
    ],
  ],
  notes: [
    () => ['updateNoteTitle', { title: text() }],
    () => ['updateNoteBody', { body: text() }],
    () => ['updateNote', { listId: nextList() }],
    () => ['moveNote', { newDateString: laterDay() }],
    () => ['setNoteSortKey', { sortKey: `b${++made}V` }],
    (row) => ['setNotePinned', { pinned: !row.pinned }],
    (row) => ['setNoteArchived', { archived: !row.archivedDate }],
  ],
  bookmarks: [
    () => ['updateBookmark', { label: text() }],
    () => ['updateBookmark', { listId: nextList() }],
    () => ['setBookmarkSortKey', { sortKey: `b${++made}V` }],
  ],
};
const NAME = { tasks: 'Task', notes: 'Note', bookmarks: 'Bookmark' };

async function edit(phone: Phone): Promise<void> {
  const kind = pick(KINDS);
  const rows = rowsOf(phone, kind).sort((one, other) => (one.id < other.id ? -1 : 1));
  if (rows.length < 3) {
    const id = nextId();
    const dateString = new Date(net.now).toISOString().slice(0, 10);
    await phone.dispatch(`${kind}/add${NAME[kind]}`, { id, dateString, text: text(), title: text(), label: text() });
    models.set(id, modelOf(kind, find(phone, kind, id)!));
    models.get(id)!.changedBy.add(phone);
    return;
  }
  const row = pick(rows);
  const model = models.get(row.id)!;
  // After a delete and a change made apart only the phones must agree.
  const ref = { id: row.id, dateString: row.dateString };
  if (below(25) === 0) {
    model.changedBy.add(phone);
    model.isDeleted = true;
    await phone.dispatch(`${kind}/remove${NAME[kind]}`, ref);
    if (kind === 'bookmarks' || below(2)) return;
    await phone.dispatch(`${kind}/restore${NAME[kind]}`, row);
    model.isDeleted = false;
    return;
  }
  const [action, changed] = pick(EDITS[kind])(row);
  await phone.dispatch(`${kind}/${action}`, { ...changed, ...ref });
  follow(phone, model, row, find(phone, kind, row.id)!);
  noteSeenDays(phone);
}

const COLUMNS: Record<Kind, string> = {
  tasks: `text, dateString, listId, time, completed, completedDate, pinned, sortKey, assigneeUserIds, updatedDate`,
  notes: `title, body, dateString, listId, pinned, sortKey, archivedDate, updatedDate`,
  bookmarks: `label, dateString, listId, sortKey, updatedDate`,
};

async function expectAlike(): Promise<void> {
  for (const kind of KINDS) {
    const read = (phone: Phone) =>
      phone.db.rows(`SELECT id, ${COLUMNS[kind]} FROM ${kind} WHERE deletedAt IS NULL ORDER BY id`);
    const first = await read(phones[0]);
    for (const phone of phones.slice(1))
      for (const [index, row] of (await read(phone)).entries()) expect(row, `${kind} ${row.id}`).toEqual(first[index]);
  }
}

function expectLastChanges(): void {
  for (const [id, { kind, fields, stamped, changedBy, isDeleted }] of models) {
    const row = find(phones[0], kind, id);
    // Of a delete and a change made apart either may stand; then only the phones must agree.
    if (changedBy.size < 2) expect(!row, `${kind} ${id} deleted`).toBe(isDeleted);
    if (!row || isDeleted) continue;
    for (const [field, versions] of fields) {
      const carried = (day: string) => (!isFinished(row) && JSON.parse(day) < today() ? textOf(today()) : day);
      const allowed = field === 'dateString' ? versions.last().map(carried) : versions.last();
      expect(allowed, `${kind} ${id} ${field}`).toContain(textOf(row[field]));
    }
    for (const [field, { values }] of stamped)
      if (field in row) expect([...values], `${kind} ${id} ${field}`).toContain(textOf(row[field]));
  }
}

/** All lines hold: after a few syncs nobody has anything left to say. */
async function settle(): Promise<void> {
  for (const phone of phones) phone.line = () => 'open';
  for (let round = 0; round < 3; round++) for (const phone of phones) await phone.sync('push', 'pull');
  for (const phone of phones) {
    await phone.moveForward();
    expect(await phone.unsent()).toBe(0);
  }
}

beforeEach(() => {
  vi.useFakeTimers({ toFake: ['Date'] });
  for (const level of ['info', 'warn'] as const) vi.spyOn(console, level).mockImplementation(() => {});
  net = new PhoneNet();
});
afterEach(() => {
  net.close();
  vi.useRealTimers();
  vi.restoreAllMocks();
});

async function play(seed: number, { withOldPhone = false } = {}): Promise<void> {
  state = seed * 7919;
  made = 0;
  models = new Map();
  phones = [await net.addPhone(), await net.addPhone(180_000), await net.addPhone(-240_000)];
  phones[2].isOld = withOldPhone;
  lists = Array.from({ length: 40 }, nextId);
  for (const id of lists) await phones[0].dispatch('lists/addList', { id, list: id, color: '#7BA5FF', sortKey: 'a9' });
  await settle();

  const fault = (): Line => (below(4) ? 'open' : pick(['cut', 'answer lost']));
  for (let round = 0; round < ROUNDS; round++) {
    for (const phone of phones) phone.line = fault;
    for (let step = 0; step < STEPS; step++) {
      net.now += 1 + below(3000);
      const phone = pick(phones);
      const what = below(20);
      if (what < 13) await edit(phone);
      else if (what < 17) await phone.sync(...pick([['push'], ['pull'], ['push', 'pull']] as const));
      else if (what < 19) await phone.show();
      else if (below(3) === 0) {
        net.now += DAY_MS;
        for (const each of phones) await each.moveForward();
      }
      noteSeenDays(phone);
    }
    await settle();
    await expectAlike();
    if (!withOldPhone) expectLastChanges();
    models = new Map(
      KINDS.flatMap((kind) => rowsOf(phones[0], kind).map((row) => [row.id, modelOf(kind, row)] as const)),
    );
  }
}

test.each(SEEDS)('every field ends with the last change made to it (SEED=%i)', (seed) => play(seed));

// It sends whole rows and undoes what it has not seen, as it always did. Still all phones must end alike.
test.each([1, 2, 3])('a phone with the previous version keeps up (seed %i)', (seed) =>
  play(seed, { withOldPhone: true }),
);

describe('two phones change one row apart', () => {
  const DAY = '2026-03-10';
  const NEXT = '2026-03-20';
  const ref = { id: '00000000-0000-4000-8000-000000000001', dateString: DAY };
  type Change = [action: string, changed: object];

  const edited = { text: 'Call home' };
  const done = { completed: true };
  const first: Change = ['tasks/updateTask', edited];
  const cases: Array<{ story: string; a: Change[]; b: Change[]; expected: object; start?: Change }> = [
    {
      story: 'a text and a tick',
      a: [first],
      b: [['tasks/setTaskCompleted', done]],
      expected: { ...edited, completed: 1 },
    },
    {
      story: 'a text and a pin',
      a: [first],
      b: [['tasks/setTaskPinned', { pinned: true }]],
      expected: { ...edited, pinned: 1 },
    },
    {
      story: 'a text and a day',
      a: [first],
      b: [['tasks/updateTask', { text: 'Call', newDateString: NEXT }]],
      expected: { ...edited, dateString: NEXT },
    },
    {
      story: 'a text, and a delete that is undone',
      a: [first],
      b: [
        ['tasks/removeTask', {}],
        ['tasks/restoreTask', {}],
      ],
      expected: { ...edited, deletedAt: null },
    },
    {
      story: 'the same text, the later one and nothing else along',
      a: [['tasks/updateTask', { text: 'Early', newDateString: NEXT }]],
      b: [['tasks/updateTask', { text: 'Late' }]],
      expected: { text: 'Late', dateString: NEXT },
    },
    {
      story: 'a title and a text',
      start: ['notes/addNote', { title: 'Plan', body: 'One' }],
      a: [['notes/updateNoteTitle', { title: 'Plans' }]],
      b: [['notes/updateNoteBody', { body: 'One, two' }]],
      expected: { title: 'Plans', body: 'One, two' },
    },
    {
      story: 'a label and a list that is removed',
      start: ['bookmarks/addBookmark', { label: 'Here', listId: 'l' }],
      a: [['bookmarks/updateBookmark', { label: 'There' }]],
      b: [['remove the list', {}]],
      expected: { label: 'There', listId: null },
    },
  ];

  const orders = [
    { order: 'the first one sends first', sends: [0, 1, 0], steps: ['push', 'pull'] },
    { order: 'the second one sends first', sends: [1, 0, 1], steps: ['push', 'pull'] },
    { order: 'the second one hears of it before it sends', sends: [0, 1, 0], steps: ['pull', 'push'] },
    { order: 'the second one has heard of it and not shown it', isHeard: true, sends: [1, 0], steps: ['push', 'pull'] },
  ] as const;

  test.each(cases.flatMap((one) => orders.map((order) => ({ isHeard: false, ...one, ...order }))))(
    '$story: $order',
    async ({ start = ['tasks/addTask', { text: 'Call' }], a, b, expected, isHeard, sends, steps }) => {
      phones = [await net.addPhone(), await net.addPhone()];
      const table = start[0].split('/')[0] as Kind;
      const listId = nextId();
      const named = 'listId' in start[1] ? { listId } : {};
      await phones[0].dispatch('lists/addList', { id: listId, list: 'Home', color: '#7BA5FF', sortKey: 'a9' });
      await phones[0].dispatch(start[0], { ...start[1], ...ref, ...named });
      await settle();
      for (const [index, changes] of [a, b].entries()) {
        const copyOf = find(phones[index], table, ref.id);
        for (const [action, changed] of changes) {
          net.now += 1000;
          if (action === 'remove the list') await phones[index].act(() => removeListFromDatabase(listId, {}));
          else if (action === 'tasks/restoreTask') await phones[index].dispatch(action, copyOf);
          else await phones[index].dispatch(action, { ...changed, ...ref });
        }
        if (index || !isHeard) continue;
        await phones[0].sync('push');
        await phones[1].sync('pull');
      }
      for (const index of sends) await phones[index].sync(...steps);
      await settle();
      for (const phone of phones) expect(await phone.db.row(table, ref.id)).toMatchObject(expected);
    },
  );

  const once = (line: Line) => {
    const lines = [line];
    return () => lines.shift() ?? 'open';
  };
  const undoDelete = async (phone: Phone, between: () => Promise<void>) => {
    const kept = find(phone, 'tasks', ref.id);
    await phone.dispatch('tasks/removeTask', ref);
    await between();
    net.now += 1000;
    await phone.dispatch('tasks/restoreTask', kept);
  };

  test.each<{ story: string; act: (a: Phone, b: Phone) => Promise<void> }>([
    { story: 'a delete that was sent is undone', act: (_a, b) => undoDelete(b, () => b.sync('push', 'pull')) },
    {
      story: 'a delete is undone whose answer got lost',
      act: async (_a, b) => {
        b.line = once('answer lost');
        await undoDelete(b, () => b.sync('push'));
        await b.sync('pull');
      },
    },
    {
      story: 'a new row is deleted before it was sent, and comes back',
      act: async (_a, b) => {
        const id = nextId();
        await b.dispatch('tasks/addTask', { ...ref, id, text: 'New' });
        const kept = find(b, 'tasks', id);
        await b.dispatch('tasks/removeTask', { ...ref, id });
        await b.sync('push');
        await b.dispatch('tasks/restoreTask', kept);
      },
    },
    {
      story: 'a pull breaks off after the row went behind all others',
      act: async (a, b) => {
        for (let count = 0; count < 8; count++)
          await a.dispatch('tasks/addTask', { id: nextId(), dateString: DAY, text: text() });
        await a.sync('push');
        await b.dispatch('tasks/updateTask', { ...ref, text: 'Call', time: '2026-03-10T12:00:00.000Z' });
        await b.sync('push');
        const lines: Line[] = ['open', 'answer lost'];
        b.line = () => lines.shift() ?? 'open';
        await b.sync('pull');
        await b.dispatch('tasks/addTask', { id: nextId(), dateString: DAY, text: text() });
        await b.sync('push');
      },
    },
    {
      story: 'two edits, with a delete by somebody else between them',
      act: async (a, b) => {
        const time = '2026-03-10T12:00:00.000Z';
        await b.dispatch('tasks/updateTask', { ...ref, text: 'Call', time });
        net.now += 1000;
        await a.dispatch('tasks/removeTask', ref);
        await a.sync('push');
        net.now += 1000;
        await b.dispatch('tasks/updateTask', { ...ref, text: 'Call', time, newDateString: NEXT });
        await b.sync('push');
        expect(net.recordOf('task', ref.id)?.payload).toMatchObject({ time, dateString: NEXT, text: 'Call home' });
      },
    },
  ])('both hold the same when $story', async ({ act }) => {
    phones = [await net.addPhone(), await net.addPhone()];
    await phones[0].dispatch('tasks/addTask', { ...ref, text: 'Call' });
    await settle();
    await phones[0].dispatch('tasks/updateTask', { ...ref, text: 'Call home' });
    await phones[0].sync('push');
    net.now += 1000;
    await act(phones[0], phones[1]);
    await settle();
    await expectAlike();
    for (const { text: shown } of await phones[0].db.rows('SELECT text FROM tasks')) expect(shown).toBeTruthy();
    expect(find(phones[0], 'tasks', ref.id)).toBeDefined();
  });

  test('what each phone adds on top stands in one order on both', async () => {
    phones = [await net.addPhone(), await net.addPhone()];
    for (const phone of phones) await phone.dispatch('tasks/addTask', { id: nextId(), dateString: DAY, text: text() });
    await settle();
    const [one, other] = phones.map((phone) => rowsOf(phone, 'tasks').map(({ id, sortKey }) => [id, sortKey]));
    expect(one[0][1]).toBe(one[1][1]);
    expect(other).toEqual(one);
  });
});
