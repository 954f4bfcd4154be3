import { getDbConfig } from '../src/db/connection';
import { type Columns, fullRowInsert } from '../src/db/fullRow';
import { TABLE_NAMES, TABLES, type TableName } from '../src/db/schema';
import type { SqlConnection, SqliteBinding } from '../src/platform/sqlite';

/** What each version brought: columns, or the whole table where none are named. */
const ADDED: Array<[version: number, table: TableName, columns?: string]> = [
  [16, 'settings', 'newTaskPosition'],
  [18, 'settings', 'updatedAt'],
  [20, 'attachments'],
  [21, 'attachments', 'originThumbName remoteThumbName uploadAttempts uploadError'],
  [21, 'attachments', 'hasRemoteThumbnail downloadUrlCachedAt'],
  [22, 'attachments', 'originalName'],
  [23, 'notes'],
  [24, 'tasks', 'sortKey sortKeyUpdatedAt completedUpdatedAt'],
  [24, 'notes', 'sortKey sortKeyUpdatedAt'],
  [24, 'lists', 'sortKey sortKeyUpdatedAt'],
  [24, 'schedule_options', 'sortKey sortKeyUpdatedAt'],
  [25, 'tasks', 'pinned pinnedUpdatedAt'],
  [25, 'notes', 'pinned pinnedUpdatedAt'],
  [26, 'notes', 'archivedDate archivedUpdatedAt'],
  [27, 'notes', 'bodyCrdt bodyCrdtUpdatedAt'],
  [28, 'tasks', 'ownerId authorUserId lastEditedByUserId'],
  [28, 'notes', 'ownerId authorUserId lastEditedByUserId'],
  [28, 'lists', 'ownerId authorUserId lastEditedByUserId'],
  [29, 'lists', 'sortMode sortModeUpdatedAt'],
  [30, 'settings', 'lastKeyboardHeight'],
  [31, 'bookmarks'],
  [32, 'settings', 'composerSlotLeft composerSlotRight'],
  [33, 'settings', 'separateNotes'],
  [35, 'settings', 'editOnTap'],
  [37, 'tasks', 'firstDueDate'],
  [38, 'settings', 'showTrailingDays'],
  [39, 'tasks', 'assigneeUserIds assigneesUpdatedAt'],
  [40, 'settings', 'defaultListIdMobile'],
  [41, 'sharing_snapshot'],
  [42, 'settings', 'hideCompletedMobile'],
  [43, 'list_user_prefs'],
  [44, 'settings', 'localListSortModes'],
  [45, 'settings', 'telemetryEnabledMobile'],
  [46, 'settings', 'notifyAssignments notifyShareInvites'],
  [47, 'list_user_prefs', 'color colorDirty hiddenFromAll hiddenFromAllDirty sortMode sortModeDirty'],
  [48, 'tasks', 'dateStringUpdatedAt'],
  [49, 'notes', 'dateStringUpdatedAt'],
  [50, 'settings', 'highlightTrailing'],
  [51, 'settings', 'shortListNames'],
  [52, 'feed_outbox'],
  [52, 'feed_meta'],
  [53, 'attachments', 'durationMs'],
  [54, 'settings', 'notifyAssignmentsGrouped'],
];

const DAY = '2026-03-10';
const AT = `${DAY}T08:00:00.000Z`;
const dated = { dateString: DAY, createdDate: AT, updatedDate: AT };

/** The user's rows, those of one table in the order of their keys, which is neither that of their ids nor of time. */
export const OLD_ROWS: Partial<Record<TableName, Columns[]>> = {
  tasks: [
    { id: 'b', text: 'Call', completed: 0, ...dated, listId: null, sortKey: 'a0' },
    { id: 'a', text: 'Pay', completed: 1, ...dated, listId: null, sortKey: 'a1' },
    { id: 'c', text: 'Rest', completed: 0, ...dated, listId: null, sortKey: 'a2' },
  ],
  settings: [{ id: 1, firstDayOfTheWeek: 0, language: 'lt', hasCompletedOnboarding: 1 }],
  lists: [
    { id: 'l2', list: 'Work', color: '#F27562', isDefault: 1, sortKey: 'a0' },
    { id: 'l1', list: 'Garden', color: '#7BA5FF', isDefault: 0, sortKey: 'a1' },
  ],
  schedule_options: [
    { id: 'o2', text: 'In 1h', type: 'offset', offset: 3600, sortKey: 'a0' },
    { id: 'o1', text: '9 AM', type: 'atTime', time: '09:00', sortKey: 'a1' },
  ],
  sync_meta: [{ id: 1, clientId: 'client', lastSyncedCursor: '7', initialUploadCompleted: 1 }],
  attachments: [
    {
      id: 'f',
      taskId: 'b',
      kind: 'image',
      fileName: 'f.jpg',
      status: 'ready',
      sortOrder: 0,
      createdDate: AT,
      updatedDate: AT,
    },
  ],
  notes: [
    { id: 'n2', title: 'Plan', body: '<p>x</p>', ...dated, sortKey: 'a0' },
    { id: 'n1', title: 'Idea', body: '', ...dated, sortKey: 'a1' },
  ],
  bookmarks: [{ id: 'm', label: 'Later', ...dated }],
  list_user_prefs: [{ listId: 'l1', sortKey: 'a5', sortKeyDirty: 1 }],
};

const NUMBERED = ['tasks', 'notes', 'lists', 'schedule_options'];

/** The columns that the table had in that version; none when there was no such table. */
function columnsIn(version: number, table: TableName): Columns {
  const later = ADDED.filter(([addedIn, name]) => addedIn > version && name === table);
  if (later.some(([, , columns]) => !columns)) return {};
  const missing = later.flatMap(([, , columns]) => columns!.split(' '));
  const columns: Columns = Object.fromEntries(
    Object.entries(TABLES[table]).filter(([name]) => !missing.includes(name)),
  );
  // Rows were numbered before they had keys.
  if (version < 24 && NUMBERED.includes(table)) columns.sortOrder = 'INT';
  return columns;
}

/** Makes a file as the build of that version left it, and returns it open. */
export async function createOldDatabase(sqlite: SqliteBinding, version: number): Promise<SqlConnection> {
  const db = sqlite.open(getDbConfig());
  await db.run('BEGIN');
  for (const table of TABLE_NAMES) {
    const columns = columnsIn(version, table);
    const declarations = Object.entries(columns).map((column) => column.join(' '));
    if (!declarations.length) continue;
    await db.run(`CREATE TABLE ${table} (${declarations})`);
    for (const [index, row] of (OLD_ROWS[table] ?? []).entries()) {
      const known = Object.entries({ sortOrder: index, ...row }).filter(([name]) => name in columns);
      await db.run(...fullRowInsert(table, Object.fromEntries(known)));
    }
  }
  if (version >= 43 && version < 47) await db.run('ALTER TABLE list_user_prefs RENAME COLUMN sortKeyDirty TO dirty');
  await db.run('INSERT INTO meta (id, version) VALUES (1, ?)', [version]);
  await db.run('COMMIT');
  return db;
}
