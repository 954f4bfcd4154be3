import { getDbConfig } from '../src/db/connection';
import { type Columns, fullRowInsert } from '../src/db/fullRow';
import type { TableName } from '../src/db/schema';
import type { SqlConnection, SqliteBinding } from '../src/platform/sqlite';

// The layouts stand here as installed apps have them, whatever becomes of the tables in the source.

/** The columns of version 54. */
const VERSION_54: Record<string, string> = {
  tasks: `
    id TEXT PRIMARY KEY, text TEXT, dateString TEXT, firstDueDate TEXT, createdDate TEXT,
    completed INT DEFAULT 0, completedDate TEXT, updatedDate TEXT, time TEXT, listId TEXT, scheduleOptionId TEXT,
    sortKey TEXT, completedUpdatedAt TEXT, sortKeyUpdatedAt TEXT, pinned INT DEFAULT 0, pinnedUpdatedAt TEXT,
    assigneeUserIds TEXT, assigneesUpdatedAt TEXT, dateStringUpdatedAt TEXT, deletedAt TEXT, ownerId TEXT,
    authorUserId TEXT, lastEditedByUserId TEXT`,
  settings: `
    id INT PRIMARY KEY, firstDayOfTheWeek INT, defaultNotifyBefore INT, lastTolvoDate TEXT,
    dailyNotificationUuid TEXT, dailyNotificationTime TEXT, dailyNotificationEnabled INT, sortMode TEXT,
    themeMode TEXT, language TEXT, hasCompletedOnboarding INT DEFAULT 0,
    dateHeaderFormat TEXT DEFAULT 'monthDayCompact', soundEnabled INT DEFAULT 1, hapticsEnabled INT DEFAULT 1,
    calendarCollapsed INT DEFAULT 1, newTaskPosition TEXT DEFAULT 'top', lastKeyboardHeight REAL DEFAULT 0,
    composerSlotLeft TEXT DEFAULT 'setReminder', composerSlotRight TEXT DEFAULT 'newTaskPosition',
    separateNotes INT DEFAULT 1, editOnTap INT DEFAULT 0, showTrailingDays INT DEFAULT 0,
    highlightTrailing INT DEFAULT 0, shortListNames INT DEFAULT 0, defaultListIdMobile TEXT,
    hideCompletedMobile INT DEFAULT 0, telemetryEnabledMobile INT, localListSortModes TEXT,
    notifyAssignments INT, notifyShareInvites INT, notifyAssignmentsGrouped INT, updatedAt TEXT`,
  lists: `
    id TEXT PRIMARY KEY, color TEXT, list TEXT, translationKey TEXT, isDefault INT DEFAULT 0, sortKey TEXT,
    sortKeyUpdatedAt TEXT, hiddenFromAll INT DEFAULT 0, sortMode TEXT, sortModeUpdatedAt TEXT, deletedAt TEXT,
    ownerId TEXT, authorUserId TEXT, lastEditedByUserId TEXT`,
  schedule_options: `
    id TEXT PRIMARY KEY, text TEXT NOT NULL, type TEXT NOT NULL, offset INT, time TEXT, sortKey TEXT,
    sortKeyUpdatedAt TEXT, deletedAt TEXT`,
  change_log: `
    id INTEGER PRIMARY KEY AUTOINCREMENT, entityType TEXT NOT NULL, entityId TEXT NOT NULL,
    operation TEXT NOT NULL, payload TEXT, clientTimestamp TEXT NOT NULL, synced INTEGER DEFAULT 0`,
  sync_meta: `
    id INT PRIMARY KEY, clientId TEXT NOT NULL, lastSyncedCursor TEXT, initialUploadCompleted INT DEFAULT 0`,
  attachments: `
    id TEXT PRIMARY KEY, taskId TEXT NOT NULL, kind TEXT, fileName TEXT, originalName TEXT, thumbName TEXT,
    originThumbName TEXT, remoteThumbName TEXT, mimeType TEXT, width INTEGER, height INTEGER, durationMs INTEGER,
    fileSize INTEGER, status TEXT NOT NULL, createdDate TEXT NOT NULL, updatedDate TEXT NOT NULL,
    sortOrder INTEGER NOT NULL, deletedAt TEXT, remoteUrl TEXT, uploadStatus TEXT, uploadedAt TEXT,
    uploadAttempts INTEGER DEFAULT 0, uploadError TEXT, hasRemoteThumbnail INTEGER DEFAULT 0,
    downloadUrlCachedAt TEXT`,
  notes: `
    id TEXT PRIMARY KEY, title TEXT NOT NULL DEFAULT '', body TEXT NOT NULL DEFAULT '', dateString TEXT NOT NULL,
    dateStringUpdatedAt TEXT, listId TEXT, sortKey TEXT, sortKeyUpdatedAt TEXT, pinned INT DEFAULT 0,
    pinnedUpdatedAt TEXT, archivedDate TEXT, archivedUpdatedAt TEXT, bodyCrdt TEXT, bodyCrdtUpdatedAt TEXT,
    createdDate TEXT NOT NULL, updatedDate TEXT NOT NULL, deletedAt TEXT, ownerId TEXT, authorUserId TEXT,
    lastEditedByUserId TEXT`,
  bookmarks: `
    id TEXT PRIMARY KEY, label TEXT NOT NULL DEFAULT '', dateString TEXT NOT NULL, listId TEXT, sortKey TEXT,
    sortKeyUpdatedAt TEXT, createdDate TEXT NOT NULL, updatedDate TEXT NOT NULL, deletedAt TEXT, ownerId TEXT,
    authorUserId TEXT, lastEditedByUserId TEXT`,
  sharing_snapshot: `
    id INT PRIMARY KEY, payload TEXT NOT NULL, fetchedAt INTEGER NOT NULL DEFAULT 0`,
  list_user_prefs: `
    listId TEXT PRIMARY KEY NOT NULL, sortKey TEXT, sortKeyDirty INT NOT NULL DEFAULT 0, color TEXT,
    colorDirty INT NOT NULL DEFAULT 0, hiddenFromAll INT, hiddenFromAllDirty INT NOT NULL DEFAULT 0,
    sortMode TEXT, sortModeDirty INT NOT NULL DEFAULT 0`,
  feed_outbox: `
    dedupeKey TEXT PRIMARY KEY NOT NULL, type TEXT NOT NULL, payload TEXT NOT NULL, createdAt TEXT NOT NULL`,
  feed_meta: `
    key TEXT PRIMARY KEY NOT NULL, value TEXT`,
  meta: `
    id INT PRIMARY KEY, version INT NOT NULL`,
};

/** What each version after 54 has changed, as SQL: `[55, 'ALTER TABLE tasks ADD COLUMN …']`. */
const SINCE_54: Array<[version: number, sql: string]> = [];

/** What each version up to 54 brought: columns, or the whole table where none are named. */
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
function columnsIn(version: number, table: string): Columns {
  const later = ADDED.filter(([addedIn, name]) => addedIn > version && name === table);
  if (later.some(([, , columns]) => !columns)) return {};
  const missing = later.flatMap(([, , columns]) => columns!.split(' '));
  const columns: Columns = Object.fromEntries(
    VERSION_54[table]
      .split(',')
      .map((column) => column.trim().split(/ (.*)/))
      .filter(([name]) => !missing.includes(name)),
  );
  // Rows were numbered before they had keys.
  if (version < 24 && NUMBERED.includes(table)) columns.sortOrder = 'INT';
  return columns;
}

/** Makes a file as the build of that version left it, and returns it open. */
export async function createOldDatabase(sqlite: SqliteBinding, version: number): Promise<SqlConnection> {
  const db = sqlite.open(getDbConfig());
  await db.run('BEGIN');
  for (const table of Object.keys(VERSION_54)) {
    const columns = columnsIn(version, table);
    const declarations = Object.entries(columns).map((column) => column.join(' '));
    if (!declarations.length) continue;
    await db.run(`CREATE TABLE ${table} (${declarations})`);
    for (const [index, row] of (OLD_ROWS[table as TableName] ?? []).entries()) {
      const known = Object.entries({ sortOrder: index, ...row }).filter(([name]) => name in columns);
      await db.run(...fullRowInsert(table, Object.fromEntries(known)));
    }
  }
  if (version >= 43 && version < 47) await db.run('ALTER TABLE list_user_prefs RENAME COLUMN sortKeyDirty TO dirty');
  for (const [changedIn, sql] of SINCE_54) if (changedIn <= version) await db.run(sql);
  await db.run('INSERT INTO meta (id, version) VALUES (1, ?)', [version]);
  await db.run('COMMIT');
  return db;
}
