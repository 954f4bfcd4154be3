import { SERVICE_ID_GLOB } from '../lib/ids';
import type { SqlConnection } from '../platform/sqlite';
import type { AppSettings, Attachment, Bookmark, Note, ScheduleOption, StoredList, Task } from './records';
import { installationSeeds, listSeeds, NEW_LIST_COLORS, scheduleOptionSeeds } from './seeds';

export const SCHEMA_VERSION = 54;

const ATTRIBUTION = { ownerId: 'TEXT', authorUserId: 'TEXT', lastEditedByUserId: 'TEXT' };

/** A record and its table have the same fields. Installed apps only get a new column if `SCHEMA_VERSION` is raised. */
type Declared<Row> = Record<keyof Row, string>;

/**
 * Every table with the declarations of its columns. Rows are read by column name, since migrated files have the columns
 * in another order.
 */
export const TABLES = {
  tasks: {
    id: 'TEXT PRIMARY KEY',
    text: 'TEXT',
    dateString: 'TEXT',
    firstDueDate: 'TEXT',
    createdDate: 'TEXT',
    completed: 'INT DEFAULT 0',
    completedDate: 'TEXT',
    updatedDate: 'TEXT',
    time: 'TEXT',
    listId: 'TEXT',
    scheduleOptionId: 'TEXT',
    sortKey: 'TEXT',
    completedUpdatedAt: 'TEXT',
    sortKeyUpdatedAt: 'TEXT',
    pinned: 'INT DEFAULT 0',
    pinnedUpdatedAt: 'TEXT',
    assigneeUserIds: 'TEXT',
    assigneesUpdatedAt: 'TEXT',
    dateStringUpdatedAt: 'TEXT',
    deletedAt: 'TEXT',
    ...ATTRIBUTION,
  } satisfies Declared<Task>,
  settings: {
    id: 'INT PRIMARY KEY',
    firstDayOfTheWeek: 'INT',
    defaultNotifyBefore: 'INT',
    lastTolvoDate: 'TEXT',
    dailyNotificationUuid: 'TEXT',
    dailyNotificationTime: 'TEXT',
    dailyNotificationEnabled: 'INT',
    sortMode: 'TEXT',
    themeMode: 'TEXT',
    language: 'TEXT',
    hasCompletedOnboarding: 'INT DEFAULT 0',
    dateHeaderFormat: "TEXT DEFAULT 'monthDayCompact'",
    soundEnabled: 'INT DEFAULT 1',
    hapticsEnabled: 'INT DEFAULT 1',
    calendarCollapsed: 'INT DEFAULT 1',
    newTaskPosition: "TEXT DEFAULT 'top'",
    lastKeyboardHeight: 'REAL DEFAULT 0',
    composerSlotLeft: "TEXT DEFAULT 'setReminder'",
    composerSlotRight: "TEXT DEFAULT 'newTaskPosition'",
    separateNotes: 'INT DEFAULT 1',
    editOnTap: 'INT DEFAULT 0',
    showTrailingDays: 'INT DEFAULT 0',
    highlightTrailing: 'INT DEFAULT 0',
    shortListNames: 'INT DEFAULT 0',
    defaultListIdMobile: 'TEXT',
    hideCompletedMobile: 'INT DEFAULT 0',
    telemetryEnabledMobile: 'INT',
    localListSortModes: 'TEXT',
    notifyAssignments: 'INT',
    notifyShareInvites: 'INT',
    notifyAssignmentsGrouped: 'INT',
    updatedAt: 'TEXT',
  } satisfies Declared<AppSettings & Record<'id' | 'localListSortModes' | 'updatedAt', unknown>>,
  lists: {
    id: 'TEXT PRIMARY KEY',
    color: 'TEXT',
    list: 'TEXT',
    translationKey: 'TEXT',
    isDefault: 'INT DEFAULT 0',
    sortKey: 'TEXT',
    sortKeyUpdatedAt: 'TEXT',
    hiddenFromAll: 'INT DEFAULT 0',
    sortMode: 'TEXT',
    sortModeUpdatedAt: 'TEXT',
    deletedAt: 'TEXT',
    ...ATTRIBUTION,
  } satisfies Declared<StoredList & { isDefault: unknown }>,
  schedule_options: {
    id: 'TEXT PRIMARY KEY',
    text: 'TEXT NOT NULL',
    type: 'TEXT NOT NULL',
    offset: 'INT',
    time: 'TEXT',
    sortKey: 'TEXT',
    sortKeyUpdatedAt: 'TEXT',
    deletedAt: 'TEXT',
  } satisfies Declared<ScheduleOption>,
  change_log: {
    id: 'INTEGER PRIMARY KEY AUTOINCREMENT',
    entityType: 'TEXT NOT NULL',
    entityId: 'TEXT NOT NULL',
    operation: 'TEXT NOT NULL',
    payload: 'TEXT',
    clientTimestamp: 'TEXT NOT NULL',
    synced: 'INTEGER DEFAULT 0',
  },
  sync_meta: {
    id: 'INT PRIMARY KEY',
    clientId: 'TEXT NOT NULL',
    lastSyncedCursor: 'TEXT',
    initialUploadCompleted: 'INT DEFAULT 0',
  },
  attachments: {
    id: 'TEXT PRIMARY KEY',
    taskId: 'TEXT NOT NULL',
    kind: 'TEXT',
    fileName: 'TEXT',
    originalName: 'TEXT',
    thumbName: 'TEXT',
    originThumbName: 'TEXT',
    remoteThumbName: 'TEXT',
    mimeType: 'TEXT',
    width: 'INTEGER',
    height: 'INTEGER',
    durationMs: 'INTEGER',
    fileSize: 'INTEGER',
    status: 'TEXT NOT NULL',
    createdDate: 'TEXT NOT NULL',
    updatedDate: 'TEXT NOT NULL',
    sortOrder: 'INTEGER NOT NULL',
    deletedAt: 'TEXT',
    remoteUrl: 'TEXT',
    uploadStatus: 'TEXT',
    uploadedAt: 'TEXT',
    uploadAttempts: 'INTEGER DEFAULT 0',
    uploadError: 'TEXT',
    hasRemoteThumbnail: 'INTEGER DEFAULT 0',
    downloadUrlCachedAt: 'TEXT',
  } satisfies Declared<Attachment & { downloadUrlCachedAt: unknown }>,
  notes: {
    id: 'TEXT PRIMARY KEY',
    title: "TEXT NOT NULL DEFAULT ''",
    body: "TEXT NOT NULL DEFAULT ''",
    dateString: 'TEXT NOT NULL',
    dateStringUpdatedAt: 'TEXT',
    listId: 'TEXT',
    sortKey: 'TEXT',
    sortKeyUpdatedAt: 'TEXT',
    pinned: 'INT DEFAULT 0',
    pinnedUpdatedAt: 'TEXT',
    archivedDate: 'TEXT',
    archivedUpdatedAt: 'TEXT',
    bodyCrdt: 'TEXT',
    bodyCrdtUpdatedAt: 'TEXT',
    createdDate: 'TEXT NOT NULL',
    updatedDate: 'TEXT NOT NULL',
    deletedAt: 'TEXT',
    ...ATTRIBUTION,
  } satisfies Declared<Note>,
  bookmarks: {
    id: 'TEXT PRIMARY KEY',
    label: "TEXT NOT NULL DEFAULT ''",
    dateString: 'TEXT NOT NULL',
    listId: 'TEXT',
    sortKey: 'TEXT',
    sortKeyUpdatedAt: 'TEXT',
    createdDate: 'TEXT NOT NULL',
    updatedDate: 'TEXT NOT NULL',
    deletedAt: 'TEXT',
    ...ATTRIBUTION,
  } satisfies Declared<Bookmark>,
  sharing_snapshot: {
    id: 'INT PRIMARY KEY',
    payload: 'TEXT NOT NULL',
    fetchedAt: 'INTEGER NOT NULL DEFAULT 0',
  },
  list_user_prefs: {
    listId: 'TEXT PRIMARY KEY NOT NULL',
    sortKey: 'TEXT',
    sortKeyDirty: 'INT NOT NULL DEFAULT 0',
    color: 'TEXT',
    colorDirty: 'INT NOT NULL DEFAULT 0',
    hiddenFromAll: 'INT',
    hiddenFromAllDirty: 'INT NOT NULL DEFAULT 0',
    sortMode: 'TEXT',
    sortModeDirty: 'INT NOT NULL DEFAULT 0',
  },
  feed_outbox: {
    dedupeKey: 'TEXT PRIMARY KEY NOT NULL',
    type: 'TEXT NOT NULL',
    payload: 'TEXT NOT NULL',
    createdAt: 'TEXT NOT NULL',
  },
  feed_meta: { key: 'TEXT PRIMARY KEY NOT NULL', value: 'TEXT' },
  /** The version of the schema that the file has. */
  meta: { id: 'INT PRIMARY KEY', version: 'INT NOT NULL' },
};

export type TableName = keyof typeof TABLES;
export const TABLE_NAMES = Object.keys(TABLES) as TableName[];

const INDEXES: Partial<Record<TableName, string>> = {
  attachments: 'idx_attachments_task ON attachments (taskId, deletedAt)',
  notes: 'idx_notes_date ON notes (dateString)',
  bookmarks: 'idx_bookmarks_date ON bookmarks (dateString)',
};

/** Creates the table and its index when they are missing. */
export async function createTable(connection: SqlConnection, table: TableName): Promise<void> {
  const columns = Object.entries(TABLES[table]).map((column) => column.join(' '));
  await connection.run(`CREATE TABLE IF NOT EXISTS ${table} (${columns.join(', ')})`);
  const index = INDEXES[table];
  if (index) await connection.run(`CREATE INDEX IF NOT EXISTS ${index}`);
}

export async function columnNames(connection: SqlConnection, table: TableName): Promise<string[]> {
  return (await connection.run('SELECT name FROM pragma_table_info(?)', [table])).rows.map(({ name }) => name);
}

/** Adds the columns that the table lacks, as they are declared above. */
export async function addMissingColumns(
  connection: SqlConnection,
  table: TableName,
  columns: readonly string[],
  onAdding?: (column: string) => void,
): Promise<void> {
  const present = await columnNames(connection, table);
  const declarations: Record<string, string> = TABLES[table];
  for (const column of columns.filter((name) => !present.includes(name))) {
    onAdding?.(column);
    await connection.run(`ALTER TABLE ${table} ADD COLUMN ${column} ${declarations[column]}`);
  }
}

/** Sets up a new database: all tables, and the rows that it starts with. */
export async function createTables(connection: SqlConnection): Promise<void> {
  console.info('[DatabaseUtils][createTables] creating initial tables');
  for (const table of TABLE_NAMES) await createTable(connection, table);
  await connection.runBatch(installationSeeds({ hasCompletedOnboarding: false }));
  await connection.runBatch(listSeeds(NEW_LIST_COLORS));
  await connection.runBatch(scheduleOptionSeeds());
  await connection.run('INSERT INTO meta (id, version) VALUES (1, ?)', [SCHEMA_VERSION]);
  console.info('[DatabaseUtils][createTables] done creating tables');
}

/** Condition for open tasks. Only queries with this very condition can use the partial index `idx_tasks_open`. */
export const IS_OPEN_TASK = 'deletedAt IS NULL AND COALESCE(completed, 0) = 0';
export const IS_OPEN_NOTE = 'deletedAt IS NULL AND archivedDate IS NULL';

/** Condition for rows that refer to a list or preset by an id that the service would refuse. */
export const namesNoId = (...references: string[]) =>
  `deletedAt IS NULL AND (${references.map((name) => `${name} <> '' AND ${name} NOT GLOB '${SERVICE_ID_GLOB}'`).join(' OR ')})`;

/** Creates missing indexes, also in files of earlier versions. */
export async function ensureIndexes(connection: SqlConnection): Promise<void> {
  for (const index of [
    'idx_tasks_date ON tasks (dateString)',
    // After each sync the open tasks are looked up. They are few among years of tasks, so they have an index of their
    // own.
    `idx_tasks_open ON tasks (dateString) WHERE ${IS_OPEN_TASK}`,
    `idx_notes_open ON notes (dateString) WHERE ${IS_OPEN_NOTE}`,
    // Each start looks for rows that refer to a list or preset by an invalid id. Usually there are none, and these
    // indexes show that without reading the tables.
    `idx_tasks_no_id ON tasks (id) WHERE ${namesNoId('listId', 'scheduleOptionId')}`,
    `idx_notes_no_id ON notes (id) WHERE ${namesNoId('listId')}`,
    `idx_bookmarks_no_id ON bookmarks (id) WHERE ${namesNoId('listId')}`,
    'idx_change_log_synced ON change_log (synced)',
    'idx_change_log_entity ON change_log (entityType, entityId)',
  ]) {
    await connection.run(`CREATE INDEX IF NOT EXISTS ${index}`);
  }
}
