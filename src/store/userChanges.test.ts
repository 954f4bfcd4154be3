import { beforeEach, describe, expect, test, vi } from 'vitest';
import { openTestApp, type TestApp } from '../../tests/testApp';
import { DUTIES } from '../app/configureStore';
import { getDb } from '../db/connection';
import { getDirtyListUserPrefs } from '../db/listUserPrefs';
import { getPreloadedValuesFromDatabase } from '../db/preload';
import type { EntityType } from '../db/records';
import { applyRemoteChange } from '../db/remoteMerge';
import { sharingSeam } from '../seams/sharing';
import { syncSeam } from '../seams/sync';
import { sharingStateFromSnapshot } from '../sharing/sharingSlice';
import type { RootState } from './state';

// Every change by the user must reach the database as the screen shows it, and leave its entry in the change log.

const DAY = '2026-12-22';
const NEXT = '2026-12-23';
const NOW = '2026-12-22T10:00:00.000Z';
const OLD = '2026-12-01T10:00:00.000Z';

const row = { dateString: DAY, createdDate: OLD, updatedDate: OLD };
const marked = { ...row, sortKeyUpdatedAt: OLD, pinnedUpdatedAt: OLD };
const task1 = { ...marked, completedUpdatedAt: OLD, assigneesUpdatedAt: OLD };
const ROWS: Parameters<typeof openTestApp>[0] = {
  tasks: [
    { ...task1, id: 't1', text: 'One', sortKey: 'a1', listId: 'l1', assigneeUserIds: '["u1"]', firstDueDate: DAY },
    { ...row, id: 't2', text: 'Two', sortKey: 'a2', pinned: 1, firstDueDate: DAY },
    { ...row, id: 't3', text: 'Deleted', sortKey: 'a3', listId: 'l1', deletedAt: OLD, firstDueDate: DAY },
  ],
  notes: [
    { ...marked, id: 'n1', title: 'Note', body: 'Text', sortKey: 'a3', listId: 'l1', archivedUpdatedAt: OLD },
    { ...row, id: 'n2', title: 'Pinned', body: '', sortKey: 'a4', pinned: 1 },
  ],
  bookmarks: [
    { ...row, id: 'b1', label: 'Later', sortKey: 'a5', sortKeyUpdatedAt: OLD, listId: 'l1' },
    { ...row, id: 'b2', label: 'Any list', sortKey: 'a6' },
  ],
  lists: [
    { id: 'l1', list: 'Home', color: '#112233', sortKey: 'a1' },
    { id: 'l2', list: 'Garden', color: '#445566', sortKey: 'a2' },
    { id: 'l3', list: 'Deleted', color: '#445566', sortKey: 'a3', deletedAt: OLD },
  ],
  schedule_options: [
    { id: 'p1', text: 'Soon', type: 'offset', offset: 900, sortKey: 'a1' },
    { id: 'p2', text: 'Noon', type: 'atTime', time: '12:00', sortKey: 'a2' },
  ],
};

beforeEach(() => {
  vi.useFakeTimers({ toFake: ['Date'] });
  vi.setSystemTime(NOW);
});

type Buckets = Record<string, Array<{ id: string }>>;

/** Makes rows comparable: empty days and the order of the rows do not matter. */
const rowsOf = (buckets: Buckets) =>
  Object.values(buckets)
    .flat()
    .sort((a, b) => (a.id < b.id ? -1 : 1));

const shownIn = ({ tasks, notes, bookmarks, lists, schedule, settings }: Partial<RootState>) => ({
  tasks: rowsOf(tasks!.tasks as Buckets),
  notes: rowsOf(notes!.notes as Buckets),
  bookmarks: rowsOf(bookmarks!.bookmarks as Buckets),
  lists: lists!.lists,
  presets: schedule!.scheduleOptions,
  settings,
});

async function expectStoredAsShown(app: TestApp): Promise<void> {
  const stored = shownIn((await getPreloadedValuesFromDatabase()) as Partial<RootState>);
  const shown = shownIn(app.getState());
  for (const part of Object.keys(stored) as Array<keyof typeof stored>) {
    // Fields that were never set are absent on one side and null on the other.
    const plain = (value: unknown) => JSON.parse(JSON.stringify(value, (_key, field) => field ?? undefined));
    expect(plain(shown[part]), part).toEqual(plain(stored[part]));
  }
}

const t1 = { id: 't1', dateString: DAY };
const t2 = { id: 't2', dateString: DAY };
const deletedTask = {
  ...row,
  id: 't3',
  text: 'Deleted',
  sortKey: 'a3',
  listId: 'l1',
  firstDueDate: DAY,
  completed: false,
  pinned: false,
  assigneeUserIds: [],
};
const n1 = { id: 'n1', dateString: DAY };
const b1 = { id: 'b1', dateString: DAY };
const preset = { id: 'p9', text: 'Noon', type: 'atTime', time: '12:30', offset: null, sortKey: 'b0' };

/** Each action with its payload and the log entries that it leaves, written as "type id operation". */
const CHANGES: Array<[type: string, payload: unknown, entries: string]> = [
  [
    'tasks/addTask',
    { id: 't9', dateString: DAY, text: 'New', assigneeUserIds: ['U2'], listId: 'l1' },
    'task t9 insert',
  ],
  ['tasks/removeTask', t1, 'task t1 delete'],
  ['tasks/updateTask', { ...t1, text: 'Moved', listId: 'l2', newDateString: NEXT, completed: true }, 'task t1 update'],
  ['tasks/setTaskCompleted', { ...t1, completed: true }, 'task t1 update'],
  ['tasks/setTaskPinned', { ...t1, pinned: true }, 'task t1 update'],
  ['tasks/setTaskSortKey', { ...t1, sortKey: 'Zz' }, 'task t1 update'],
  ['tasks/setTaskList', { ...t1, listId: 'l2' }, 'task t1 update'],
  ['tasks/setTaskAssignees', { ...t1, assigneeUserIds: ['u2', 'u1'] }, 'task t1 update'],
  ['tasks/restoreListTasks', { listId: 'l1', tasks: [deletedTask] }, 'task t3 insert'],
  [
    'tasks/returnListTasks',
    { listId: 'l1', tasks: [{ ...t2, assigneeUserIds: ['u1'] }, deletedTask] },
    'task t2 update',
  ],
  ['notes/addNote', { id: 'n9', dateString: DAY, title: 'New', bodyCrdt: 'AAA=', listId: 'l1' }, 'note n9 insert'],
  ['notes/updateNote', { ...n1, title: 'Named', listId: 'l2' }, 'note n1 update'],
  ['notes/updateNoteTitle', { ...n1, title: 'Named' }, 'note n1 update'],
  ['notes/updateNoteBody', { ...n1, body: 'More', bodyCrdt: 'AAA=' }, 'note n1 update'],
  ['notes/moveNote', { ...n1, newDateString: NEXT, sortKey: 'Zz', listId: null }, 'note n1 update'],
  ['notes/setNoteSortKey', { ...n1, sortKey: 'Zz' }, 'note n1 update'],
  ['notes/setNotePinned', { ...n1, pinned: true }, 'note n1 update'],
  ['notes/setNoteArchived', { ...n1, archived: true }, 'note n1 update'],
  ['notes/returnListNotes', { listId: 'l1', ids: ['n2', 'gone'] }, 'note n2 update'],
  ['notes/removeNote', n1, 'note n1 delete'],
  ['bookmarks/addBookmark', { id: 'b9', dateString: DAY, label: 'New', listId: 'l1' }, 'bookmark b9 insert'],
  ['bookmarks/updateBookmark', { ...b1, label: 'Soon', listId: 'l2' }, 'bookmark b1 update'],
  ['bookmarks/setBookmarkSortKey', { ...b1, sortKey: 'Zz' }, 'bookmark b1 update'],
  ['bookmarks/returnListBookmarks', { listId: 'l1', ids: ['b2', 'gone'] }, 'bookmark b2 update'],
  ['bookmarks/removeBookmark', b1, 'bookmark b1 delete'],
  [
    'lists/addList',
    { id: 'l9', list: 'New', color: '#abcdef', sortKey: 'a3', sortKeyUpdatedAt: NOW },
    'list l9 insert',
  ],
  ['lists/updateList', { id: 'l1', list: 'House', color: '#000001', hiddenFromAll: true }, 'list l1 update'],
  ['lists/moveList', { id: 'l1', sortKey: 'a3', stampedAt: NOW }, 'list l1 update'],
  ['lists/setListSortMode', { id: 'l1', sortMode: 'alphabetical' }, 'list l1 update'],
  ['lists/setListUserSortKey', { id: 'l1', sortKey: 'a9' }, ''],
  ['lists/setListUserPrefs', { id: 'l1', color: '#000002', hiddenFromAll: true, sortMode: 'alphabetical' }, ''],
  ['schedule/addScheduleOption', { ...preset, sortKeyUpdatedAt: NOW }, 'schedule_option p9 insert'],
  ['schedule/updateScheduleOption', { ...preset, id: 'p1', sortKey: 'a1' }, 'schedule_option p1 update'],
  ['schedule/moveScheduleOption', { id: 'p1', sortKey: 'b1', stampedAt: NOW }, 'schedule_option p1 update'],
  ['schedule/deleteScheduleOption', 'p2', 'schedule_option p2 delete'],
  ['settings/setFirstDayOfTheWeek', 0, 'settings 1 update'],
  ['settings/setDefaultNotifyBefore', 15, 'settings 1 update'],
  ['settings/setDailyNotificationEnabled', true, 'settings 1 update'],
  ['settings/setDailyNotificationTime', NOW, 'settings 1 update'],
  ['settings/setSortMode', 'alphabetical', ''],
  ['settings/setThemeMode', 'dark', ''],
  ['settings/setLanguage', 'lt', 'settings 1 update'],
  ['settings/completeOnboarding', undefined, ''],
  ['settings/setDateHeaderFormat', 'weekdayLong', 'settings 1 update'],
  ['settings/setSoundEnabled', false, ''],
  ['settings/setHapticsEnabled', false, ''],
  ['settings/setCalendarCollapsed', false, ''],
  ['settings/setNewTaskPosition', 'bottom', ''],
  ['settings/setComposerSlot', { side: 'left', action: 'camera' }, 'settings 1 update'],
  ['settings/setSeparateNotes', false, ''],
  ['settings/setEditOnTap', true, ''],
  ['settings/setShowTrailingDays', true, ''],
  ['settings/setHighlightTrailing', true, ''],
  ['settings/setShortListNames', true, ''],
  ['settings/setDefaultListId', 'l1', 'settings 1 update'],
  ['settings/setHideCompleted', true, 'settings 1 update'],
  ['settings/setTelemetryEnabled', true, 'settings 1 update'],
  ['settings/setNotifyPref', { field: 'notifyAssignments', enabled: false }, 'settings 1 update'],
  ['settings/setAssignmentsGrouped', true, 'settings 1 update'],
];

const task = { ...row, id: 't1', text: 'One', sortKey: 'Zz', listId: 'l1' };
const attachment = { id: 'f1', taskId: 't1', status: 'ready', sortOrder: 0, createdDate: OLD };

/** Actions that are one of several steps: the store and the database agree only after the last step. */
const STEPS: Array<[type: string, payload: unknown]> = [
  ['tasks/restoreTask', task],
  ['tasks/setTasksForDate', { dateString: DAY, tasks: [task], logReorder: true }],
  ['tasks/removeListTasks', { listId: 'l1' }],
  ['notes/restoreNote', { ...row, id: 'n1', title: 'Note', body: 'Text', sortKey: 'a3', listId: 'l1' }],
  ['bookmarks/restoreBookmark', { ...row, id: 'b1', label: 'Later', sortKey: 'a5', listId: 'l1' }],
  ['lists/deleteList', { id: 'l1', mode: 'deleteTasks' }],
  ['lists/forgetList', 'l1'],
  ['lists/restoreList', { id: 'l3', list: 'Deleted', color: '#445566', sortKey: 'a3' }],
  ['lists/applyListUserPrefs', { l1: { color: '#000002' } }],
  ['settings/resetOnboarding', undefined],
  ['attachments/insertAttachment', attachment],
  ['attachments/finalizeAttachment', { attachment }],
  ['attachments/deleteAttachment', attachment],
];
const WRITES = [...CHANGES, ...STEPS].map(([type, payload]) => [type, payload] as const);
/** The actions that change existing rows. Reorders are left out, since their payload brings the timestamps. */
const CHANGES_OF_ROWS = WRITES.filter(([type]) =>
  /^(tasks|notes|bookmarks)\/(?!add|setTasksForDate|removeList)|^lists\/deleteList/.test(type),
);

/** Actions whose log entries wait for the next push, whatever starts it. */
const WAITING = ['settings/setComposerSlot', 'settings/setDefaultListId', 'settings/setTelemetryEnabled'];

describe('every action that writes', () => {
  test('is tried here', () => {
    const todo =
      'A write action needs a line in `CHANGES` here; one of lists and what lies there, in tests/threePeople too';
    expect(WRITES.map(([type]) => type).sort(), todo).toEqual([...DUTIES.keys()].sort());
  });

  test.each(WRITES)('%s starts a push if the service is to hear of it', async (type, payload) => {
    const app = await openTestApp(ROWS);
    const started: string[] = [];
    syncSeam.join({ ...syncSeam.call, schedulePush: () => started.push('changes') });
    sharingSeam.join({ ...sharingSeam.call, noteLocalListPrefWrite: () => started.push('list preferences') });
    app.dispatch({ type, payload });

    const unsent = [];
    if ((await app.changes()).length && !WAITING.includes(type)) unsent.push('changes');
    if ((await getDirtyListUserPrefs()).length) unsent.push('list preferences');
    expect(started).toEqual(unsent);
  });

  test.each(CHANGES_OF_ROWS)('%s lasts although the device before had a fast clock', async (type, payload) => {
    vi.setSystemTime('2026-11-30T10:00:00.000Z');
    const app = await openTestApp(ROWS);
    app.dispatch({ type, payload });
    await app.changes();

    const entries = await app.rows("SELECT payload, clientTimestamp FROM change_log WHERE entityType <> 'list'");
    expect(entries.length).toBeGreaterThan(0);
    for (const { payload, clientTimestamp } of entries) {
      const fields: Array<[string, string]> = payload ? Object.entries(JSON.parse(payload)) : [['', clientTimestamp]];
      const stamps = fields.filter(([name, stamp]) => stamp && /^$|Updated(At|Date)$|^updatedDate$/.test(name));
      expect(stamps.filter(([, stamp]) => stamp < OLD)).toEqual([]);
      const isStamped = stamps.some(([, stamp]) => stamp > OLD);
      expect(isStamped, `${type}: the reducer gives the row no new \`updatedDate\`, nor the field a new stamp`).toBe(
        true,
      );
    }
  });

  test.each(WRITES)('%s leaves a list alone that the user may only read', async (type, payload) => {
    vi.spyOn(console, 'warn').mockImplementation(() => {});
    const sharedWithMe = ['l1', 'l3'].map((resourceId) => ({ resourceId, role: 'viewer' }));
    const sharing = sharingStateFromSnapshot({ ownedShares: [], invites: [], sharedWithMe });
    const app = await openTestApp(ROWS, { sharing });
    const shared = async () => [
      await app.rows('SELECT * FROM tasks'),
      await app.rows('SELECT * FROM notes'),
      await app.rows('SELECT * FROM bookmarks'),
      await app.rows("SELECT * FROM lists WHERE id IN ('l1', 'l3')"),
      await app.rows(
        "SELECT * FROM change_log WHERE entityType IN ('task', 'note', 'bookmark') OR entityId IN ('l1', 'l3')",
      ),
    ];
    const before = await shared();
    app.dispatch({ type, payload });

    expect(await shared()).toEqual(before);
  });
});

describe('after a reload the user finds what', () => {
  test.each(CHANGES)('%s showed', async (type, payload, entries) => {
    const app = await openTestApp(ROWS);
    const before = shownIn(app.getState());
    app.dispatch({ type, payload });

    expect(shownIn(app.getState())).not.toEqual(before);
    await expectStoredAsShown(app);
    const logged = (await app.changes()).map((entry) => `${entry.entityType} ${entry.entityId} ${entry.operation}`);
    expect(logged.join()).toBe(entries);
  });

  test('an undone delete showed', async () => {
    const app = await openTestApp(ROWS);
    const { tasks, notes, lists } = app.getState();
    const [task] = tasks.tasks[DAY];
    const [note] = notes.notes[DAY];
    const list = lists.lists.find(({ id }) => id === 'l2');
    for (const [remove, payload] of [
      ['tasks/removeTask', task],
      ['notes/removeNote', note],
      ['lists/deleteList', { id: 'l2', mode: 'move' }],
      ['tasks/restoreTask', task],
      ['notes/restoreNote', note],
      ['lists/restoreList', list],
    ] as const) {
      app.dispatch({ type: remove, payload });
      await app.changes();
    }

    expect(app.getState().tasks.tasks[DAY]).toHaveLength(2);
    await expectStoredAsShown(app);
  });
});

const EDITS = CHANGES.filter(([, , entries]) => /^(task|note|bookmark) .* update$/.test(entries));

test.each(EDITS)(
  '%s of a row that a pull has just deleted brings it back for all, or is lost',
  async (type, payload) => {
    const app = await openTestApp(ROWS);
    const tables = ['tasks', 'notes', 'bookmarks'] as const;
    for (const table of tables)
      for (const { id } of await app.rows(`SELECT id FROM ${table}`))
        await applyRemoteChange({
          entityType: table.slice(0, -1) as EntityType,
          entityId: id,
          operation: 'delete',
          payload: null,
          clientTimestamp: NOW,
        });
    const rows = async () => (await Promise.all(tables.map((table) => app.rows(`SELECT * FROM ${table}`)))).flat();
    const before = await rows();
    const { length: heard } = await app.changes();
    app.dispatch({ type, payload });

    const entries = (await app.changes()).slice(heard);
    for (const [index, row] of (await rows()).entries()) {
      const told = entries.filter(({ entityId }) => entityId === row.id);
      if (row.deletedAt) expect([row, told]).toEqual([before[index], []]);
      else expect(told).not.toEqual([]);
    }
  },
);

test('a row is written before its entry, and before any screen hears of the change', async () => {
  const app = await openTestApp(ROWS);
  const steps: string[] = [];
  const db = getDb();
  vi.spyOn(db, 'run').mockImplementation(async (sql, params) => {
    const result = db.runSync<any>(sql, params);
    const table = /(?:INTO|UPDATE)\s+(\w+)/.exec(sql)?.[1];
    if (table && result.rowsAffected) steps.push(table);
    return result;
  });
  app.store.subscribe(() => {
    steps.push('screen');
    // A screen may answer a change by dispatching another one.
    if (steps.length < 4) app.dispatch({ type: 'notes/updateNoteTitle', payload: { ...n1, title: 'Second' } });
  });
  app.dispatch({ type: 'tasks/setTaskCompleted', payload: { ...t1, completed: true } });
  await app.changes();

  expect(steps.indexOf('tasks')).toBe(0);
  expect(steps.filter((step) => step !== 'screen')).toEqual(['tasks', 'change_log', 'notes', 'change_log']);
});
