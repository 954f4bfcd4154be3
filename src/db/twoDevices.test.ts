import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { openTestDatabase, type TestDatabase } from '../../tests/testDatabase';
import { insertBookmarkIntoDatabase, softDeleteBookmarkInDatabase, updateBookmarkInDatabase } from './bookmarkRows';
import {
  logBookmarkChange,
  logListChange,
  logNoteChange,
  logScheduleOptionChange,
  logSettingsChange,
  logTaskChange,
  markChangesSynced,
} from './changeLog';
import { shareConnection } from './connection';
import {
  addListToDatabase,
  DBUpdateListSortKey,
  DBUpdateListSortMode,
  removeListFromDatabase,
  updateListInDatabase,
} from './listRows';
import { DBUpdateNoteArchived, DBUpdateNotePinned, insertNoteIntoDatabase, updateNoteInDatabase } from './noteRows';
import {
  bookmarkToPayload,
  listFieldsPayload,
  listToPayload,
  noteToPayload,
  scheduleOptionToPayload,
  taskToPayload,
} from './payloads';
import { getPendingChanges } from './pendingChanges';
import { whenWritesSettled, withDbTransaction } from './queue';
import type { ChangePayload, EntityType, PendingChange, SyncChange } from './records';
import { applyRemoteChange } from './remoteMerge';
import { addScheduleOptionToDatabase, updateScheduleOptionInDatabase } from './scheduleOptionRows';
import { DBUpdateComposerSlot, DBUpdateDateHeaderFormat, DBUpdateLanguage } from './settingsRow';
import {
  addTaskToDatabase,
  DBUpdateTaskAssignees,
  DBUpdateTaskPinned,
  DBUpdateTaskSortKey,
  removeTaskFromDatabase,
  updateCompletedTaskInDatabase,
  updateTaskInDatabase,
} from './taskRows';

// Devices edit the same records at random and exchange them through a relay, in any order of arrival. Once everything
// has been exchanged, all of them must hold the same rows.

const SEEDS = Array.from({ length: 25 }, (_, index) => index + 1);
const STEPS = 160;
const START = Date.UTC(2026, 2, 10, 8);

/** Random numbers from 0 to 1. The same seed always gives the same numbers. */
function randomFrom(seed: number): () => number {
  let state = seed;
  return () => {
    state = (state + 0x6d2b79f5) | 0;
    let mixed = Math.imul(state ^ (state >>> 15), 1 | state);
    mixed = (mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed)) ^ mixed;
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32;
  };
}

type Random = ReturnType<typeof randomFrom>;
const below = (random: Random, limit: number) => Math.floor(random() * limit);
const pick = <Item>(random: Random, items: readonly Item[]): Item => items[below(random, items.length)];

const KINDS: Record<string, { table: string; toPayload: (row: any) => ChangePayload }> = {
  task: { table: 'tasks', toPayload: taskToPayload },
  note: { table: 'notes', toPayload: noteToPayload },
  bookmark: { table: 'bookmarks', toPayload: bookmarkToPayload },
  list: { table: 'lists', toPayload: listToPayload },
  schedule_option: { table: 'schedule_options', toPayload: scheduleOptionToPayload },
};

async function openEmptyDatabase(): Promise<TestDatabase> {
  const db = await openTestDatabase();
  // Each device creates default lists and presets of its own, which are never sent.
  await db.run('DELETE FROM lists');
  await db.run('DELETE FROM schedule_options');
  return db;
}

/**
 * Stands in for the service. It merges the changes that it receives, and sends each whole record to all devices,
 * including the sender, in the order in which the changes arrived. Only a later insert brings a deleted record back.
 */
class Relay {
  readonly sent: SyncChange[] = [];
  private settings = new Map<string, { value: unknown; stamp: string }>();
  constructor(private db: TestDatabase) {}

  /** Returns the relay's versions of the records whose changes it refuses. */
  async accept(changes: SyncChange[]): Promise<SyncChange[]> {
    shareConnection(this.db);
    const conflicts: SyncChange[] = [];
    for (const change of changes) {
      const { entityType, entityId, operation, clientTimestamp } = change;
      if (entityType === 'settings') {
        this.acceptSettings(change);
        continue;
      }
      const { table, toPayload } = KINDS[entityType];
      const known = await this.db.row(table, entityId);
      if (known.deletedAt && (operation === 'update' || clientTimestamp < known.deletedAt)) {
        conflicts.push({ ...change, operation: 'delete', payload: null, clientTimestamp: known.deletedAt });
        continue;
      }
      await this.db.run(`UPDATE ${table} SET deletedAt = ? WHERE id = ?`, [
        operation === 'delete' ? clientTimestamp : null,
        entityId,
      ]);
      if (operation === 'delete') {
        this.sent.push(change);
        continue;
      }
      await applyRemoteChange(change);
      this.sent.push({ ...change, payload: toPayload(await this.db.row(table, entityId)) });
    }
    return conflicts;
  }

  private acceptSettings(change: SyncChange): void {
    const { updatedAt, ...changed } = change.payload as { updatedAt: string };
    for (const [key, value] of Object.entries(changed)) {
      if (updatedAt >= (this.settings.get(key)?.stamp ?? '')) this.settings.set(key, { value, stamp: updatedAt });
    }
    const entries = [...this.settings];
    const payload = {
      ...Object.fromEntries(entries.map(([key, { value }]) => [key, value])),
      updatedAt: entries
        .map(([, { stamp }]) => stamp)
        .sort()
        .at(-1),
    };
    this.sent.push({ ...change, payload });
  }
}

class Phone {
  private cursor = 0;
  constructor(
    readonly db: TestDatabase,
    private relay: Relay,
  ) {}

  /** With `answerIsLost` the relay has the changes, but this device still counts them as unsent. */
  async push(limit: number, answerIsLost = false): Promise<number> {
    shareConnection(this.db);
    const pending = await getPendingChanges(limit);
    const wire = JSON.parse(JSON.stringify(pending)) as PendingChange[];
    const conflicts = await this.relay.accept(wire);
    shareConnection(this.db);
    if (answerIsLost) return pending.length;
    await markChangesSynced(pending.flatMap(({ coveredIds }) => coveredIds));
    await this.merge(conflicts);
    return pending.length;
  }

  async pull(limit: number): Promise<number> {
    shareConnection(this.db);
    const page = this.relay.sent.slice(this.cursor, this.cursor + limit);
    await this.merge(JSON.parse(JSON.stringify(page)));
    this.cursor += page.length;
    return page.length;
  }

  private async merge(changes: SyncChange[]): Promise<void> {
    await withDbTransaction(async () => {
      for (const change of changes) await applyRemoteChange(change);
    });
  }

  async liveRows(): Promise<Record<string, unknown>> {
    const tables = Object.values(KINDS).map(async ({ table }) => [
      table,
      await this.db.rows(`SELECT * FROM ${table} WHERE deletedAt IS NULL ORDER BY id`),
    ]);
    const settings = await this.db.rows(
      'SELECT language, dateHeaderFormat, composerSlotLeft, updatedAt FROM settings WHERE id = 1',
    );
    return { ...Object.fromEntries(await Promise.all(tables)), settings };
  }
}

type Edit = (row: any, now: string, random: Random) => void;
const DAYS = ['2026-03-10', '2026-03-11', '2026-03-12'];
const KEYS = ['a0', 'a1', 'a2', 'a3'];
const PEOPLE = [[], ['ann'], ['ann', 'bob']];
let created = 0;
/**
 * The time of the last delete. A phone recognises its own delete by its time, so no two may fall into one millisecond.
 */
let lastDelete = '';
/** Rows are picked in the order of their ids, so each run with the same seed must create the same ids. */
const nextId = () => `record-${++created}`;
const text = (random: Random) => `text ${below(random, 1000)}`;

/**
 * The user's edits of an existing record. Each changes the record, writes its row and adds an entry to the change log.
 */
const EDITS: Record<string, Edit[]> = {
  task: [
    (task, now, random) => {
      Object.assign(task, { text: text(random), listId: `record-${below(random, created)}` });
      Object.assign(task, { dateString: pick(random, DAYS), dateStringUpdatedAt: now });
      void updateTaskInDatabase(task);
    },
    (task, now) => {
      const completed = !task.completed;
      Object.assign(task, { completed, completedDate: completed ? now : null, completedUpdatedAt: now });
      void updateCompletedTaskInDatabase(task);
    },
    (task, now, random) => {
      Object.assign(task, { pinned: !task.pinned, pinnedUpdatedAt: now });
      Object.assign(task, { sortKey: pick(random, KEYS), sortKeyUpdatedAt: now });
      void DBUpdateTaskPinned(task);
    },
    (task, now, random) => {
      Object.assign(task, { sortKey: pick(random, KEYS), sortKeyUpdatedAt: now });
      void DBUpdateTaskSortKey(task.id, task.sortKey, now);
    },
    (task, now, random) => {
      Object.assign(task, { assigneeUserIds: pick(random, PEOPLE), assigneesUpdatedAt: now });
      void DBUpdateTaskAssignees(task);
    },
  ],
  note: [
    (note, now, random) => {
      const body = text(random);
      Object.assign(note, { title: text(random), body, bodyCrdt: btoa(body), bodyCrdtUpdatedAt: now });
      note.listId = `record-${below(random, created)}`;
      void updateNoteInDatabase(note);
    },
    (note, now, random) => {
      Object.assign(note, { pinned: !note.pinned, pinnedUpdatedAt: now });
      Object.assign(note, { sortKey: pick(random, KEYS), sortKeyUpdatedAt: now });
      void DBUpdateNotePinned(note);
    },
    (note, now) => {
      Object.assign(note, { archivedDate: note.archivedDate ? null : now, archivedUpdatedAt: now });
      void DBUpdateNoteArchived(note);
    },
  ],
  bookmark: [
    (bookmark, _now, random) => {
      bookmark.label = text(random);
      void updateBookmarkInDatabase(bookmark);
    },
  ],
  schedule_option: [
    (option, _now, random) => {
      option.text = text(random);
      void updateScheduleOptionInDatabase(option);
    },
  ],
};

const LOGGERS = {
  task: logTaskChange,
  note: logNoteChange,
  bookmark: logBookmarkChange,
  schedule_option: logScheduleOptionChange,
};
type EditedType = keyof typeof LOGGERS;

const REMOVERS: Record<string, (id: string, now: string) => unknown> = {
  task: removeTaskFromDatabase,
  note: (id, now) => updateDeletion('notes', id, now),
  bookmark: softDeleteBookmarkInDatabase,
  schedule_option: (id, now) => updateDeletion('schedule_options', id, now),
};
let current: TestDatabase;
const updateDeletion = (table: string, id: string, now: string | null) =>
  current.run(`UPDATE ${table} SET deletedAt = ? WHERE id = ?`, [now, id]);

function addRecord(entityType: EditedType, now: string, random: Random): void {
  const id = nextId();
  const record: any = {
    id,
    dateString: DAYS[0],
    firstDueDate: DAYS[0],
    createdDate: now,
    updatedDate: now,
    sortKey: pick(random, KEYS),
    sortKeyUpdatedAt: now,
  };
  if (entityType === 'task') void addTaskToDatabase({ ...record, text: (record.text = text(random)) });
  if (entityType === 'note') void insertNoteIntoDatabase(Object.assign(record, { body: 'new', bodyCrdt: btoa('new') }));
  if (entityType === 'bookmark') void insertBookmarkIntoDatabase(record);
  if (entityType === 'schedule_option')
    void addScheduleOptionToDatabase(Object.assign(record, { text: text(random), type: 'offset', offset: 60 }));
  LOGGERS[entityType]('insert', id, KINDS[entityType].toPayload(record));
}

async function editRecord(entityType: EditedType, now: string, random: Random): Promise<void> {
  const { table, toPayload } = KINDS[entityType];
  const rows = await current.rows(`SELECT * FROM ${table} ORDER BY id`);
  if (rows.length < 4) return addRecord(entityType, now, random);

  const row = pick(random, rows);
  const log = LOGGERS[entityType];
  if (row.deletedAt) {
    // Undoes the delete: the record comes back as it was, logged as a new one.
    Object.assign(row, { deletedAt: null, updatedDate: now });
    if (entityType === 'task') void updateTaskInDatabase(row as any);
    else if (entityType === 'note') void updateNoteInDatabase(row as any);
    else if (entityType === 'bookmark') void updateBookmarkInDatabase(row as any);
    else void updateDeletion(table, row.id, null);
    log('insert', row.id, toPayload(row));
  } else if (now !== lastDelete && random() < 0.15) {
    lastDelete = now;
    void REMOVERS[entityType](row.id, now);
    log('delete', row.id, null);
  } else {
    row.updatedDate = now;
    pick(random, EDITS[entityType])(row, now, random);
    log('update', row.id, toPayload(row));
  }
}

async function editList(now: string, random: Random): Promise<void> {
  const rows: any[] = await current.rows('SELECT * FROM lists WHERE deletedAt IS NULL ORDER BY id');
  if (rows.length < 3) {
    const list = { id: nextId(), list: text(random), color: '#7BA5FF', sortKey: 'a0', sortKeyUpdatedAt: now };
    void addListToDatabase(list);
    logListChange('insert', list.id, listToPayload(list));
    return;
  }
  const list = pick(random, rows);
  if (now !== lastDelete && random() < 0.1) {
    lastDelete = now;
    void removeListFromDatabase(list.id, { mode: pick(random, ['move', 'deleteTasks']), destListId: null });
    return;
  }
  const group = pick(random, ['list', 'color', 'hiddenFromAll', 'sortKey', 'sortMode'] as const);
  if (group === 'list') list.list = text(random);
  if (group === 'color') list.color = pick(random, ['#111111', '#222222', '#333333']);
  if (group === 'hiddenFromAll') list.hiddenFromAll = !list.hiddenFromAll;
  if (group === 'sortKey') {
    Object.assign(list, { sortKey: pick(random, KEYS), sortKeyUpdatedAt: now });
    void DBUpdateListSortKey(list.id, list.sortKey, now);
  } else if (group === 'sortMode') {
    Object.assign(list, { sortMode: pick(random, ['created', 'manual', null]), sortModeUpdatedAt: now });
    void DBUpdateListSortMode(list.id, list.sortMode, now);
  } else void updateListInDatabase(list);
  logListChange('update', list.id, listFieldsPayload(list, [group]));
}

function editSettings(random: Random): void {
  const key = pick(random, ['language', 'dateHeaderFormat', 'composerSlotLeft']);
  const value = pick(random, key === 'language' ? ['en', 'lt', 'de'] : ['camera', 'gallery', 'none']);
  if (key === 'language') void DBUpdateLanguage(value);
  if (key === 'dateHeaderFormat') void DBUpdateDateHeaderFormat(value);
  if (key === 'composerSlotLeft') void DBUpdateComposerSlot('left', value);
  logSettingsChange({ [key]: value });
}

async function editAnything(phone: Phone, random: Random): Promise<void> {
  current = phone.db;
  shareConnection(phone.db);
  const now = new Date().toISOString();
  const entityType = pick<EntityType>(random, [
    'task',
    'task',
    'task',
    'note',
    'bookmark',
    'schedule_option',
    'list',
    'settings',
  ]);
  if (entityType === 'list') await editList(now, random);
  else if (entityType === 'settings') editSettings(random);
  else await editRecord(entityType, now, random);
  await whenWritesSettled();
}

beforeEach(() => {
  vi.useFakeTimers({ toFake: ['Date'] });
  vi.spyOn(console, 'info').mockImplementation(() => {});
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

test.each(SEEDS)('devices that edit at random end with the same rows (seed %i)', async (seed) => {
  const failures = vi.spyOn(console, 'error');
  const random = randomFrom(seed);
  created = 0;
  const relay = new Relay(await openEmptyDatabase());
  const phones = [new Phone(await openEmptyDatabase(), relay), new Phone(await openEmptyDatabase(), relay)];

  let now = START;
  for (let step = 0; step < STEPS; step++) {
    // The clock often stands still: two edits in the same millisecond must not make the devices diverge.
    now += below(random, 3);
    vi.setSystemTime(now);
    const phone = pick(random, phones);
    const what = random();
    if (what < 0.6) await editAnything(phone, random);
    else if (what < 0.8) await phone.push(1 + below(random, 6), random() < 0.1);
    else await phone.pull(1 + below(random, 8));
  }

  for (const phone of phones) while (await phone.push(500));
  for (const phone of phones) while (await phone.pull(7));
  expect(await phones[0].liveRows()).toEqual(await phones[1].liveRows());
  expect(failures).not.toHaveBeenCalled();
});
