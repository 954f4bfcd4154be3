// The records that the store holds, the database keeps and the service exchanges.
// A day is a day key, an instant is timestamp text, an id is UUID text.

/** Who owns, wrote and last edited a row of a shared list. Only the service sets these fields. */
export interface Attribution {
  ownerId?: string | null;
  authorUserId?: string | null;
  lastEditedByUserId?: string | null;
}

/** The fields of a record that devices change and send. */
export type SentField<Row> = Exclude<keyof Row, 'id' | keyof Attribution>;

export interface Task extends Attribution {
  id: string;
  text: string;
  dateString: string;
  /**
   * The day for which the task was first planned, or to which the user has last postponed it. The app shows for how
   * many days an open task has been carried over since then.
   */
  firstDueDate?: string | null;
  createdDate: string;
  updatedDate: string;
  completed: boolean;
  completedDate?: string | null;
  completedUpdatedAt?: string | null;
  /** The time of the reminder. */
  time?: string | null;
  listId?: string | null;
  scheduleOptionId?: string | null;
  sortKey?: string | null;
  sortKeyUpdatedAt?: string | null;
  pinned: boolean;
  pinnedUpdatedAt?: string | null;
  /** The ids of the people to whom the task is assigned: trimmed, lower case, unique and sorted. */
  assigneeUserIds: string[];
  assigneesUpdatedAt?: string | null;
  dateStringUpdatedAt?: string | null;
  deletedAt?: string | null;
}

export interface Note extends Attribution {
  id: string;
  title: string;
  /** The note's text as HTML. */
  body: string;
  dateString: string;
  dateStringUpdatedAt?: string | null;
  listId?: string | null;
  sortKey?: string | null;
  sortKeyUpdatedAt?: string | null;
  pinned: boolean;
  pinnedUpdatedAt?: string | null;
  archivedDate?: string | null;
  archivedUpdatedAt?: string | null;
  /** The note's text as a collaborative document (CRDT): a Yjs update with the full state, in Base64. */
  bodyCrdt?: string | null;
  bodyCrdtUpdatedAt?: string | null;
  createdDate: string;
  updatedDate: string;
  deletedAt?: string | null;
}

export interface Bookmark extends Attribution {
  id: string;
  label: string;
  dateString: string;
  listId?: string | null;
  sortKey?: string | null;
  sortKeyUpdatedAt?: string | null;
  createdDate: string;
  updatedDate: string;
  deletedAt?: string | null;
}

export interface StoredList extends Attribution {
  id: string;
  list: string;
  color?: string | null;
  hiddenFromAll?: boolean;
  translationKey?: string | null;
  sortKey?: string | null;
  sortKeyUpdatedAt?: string | null;
  sortMode?: string | null;
  sortModeUpdatedAt?: string | null;
  deletedAt?: string | null;
}

/**
 * Holds both the owner's values and the signed-in user's own. `color` and `hiddenFromAll` are the ones that apply on
 * this screen.
 */
export interface List extends StoredList {
  ownerColor?: string | null;
  ownerHiddenFromAll?: boolean;
  userSortKey?: string | null;
  userColor?: string | null;
  userHiddenFromAll?: boolean | null;
  userSortMode?: string | null;
}

export interface ScheduleOption {
  id: string;
  text: string;
  type: 'offset' | 'atTime';
  /** For the type `offset`: how many seconds after choosing the preset the reminder rings. */
  offset?: number | null;
  /** For the type `atTime`: hours and minutes on the 24-hour clock, such as "17:00". */
  time?: string | null;
  sortKey?: string | null;
  sortKeyUpdatedAt?: string | null;
  deletedAt?: string | null;
}

export type ThemeMode = 'system' | 'light' | 'dark';
export type NewTaskPosition = 'top' | 'bottom';

export interface AppSettings {
  firstDayOfTheWeek: number;
  /** How many minutes before its time a reminder rings. */
  defaultNotifyBefore: number;
  lastTolvoDate?: string | null;
  dailyNotificationUuid: string | null;
  dailyNotificationTime: string | null;
  dailyNotificationEnabled: boolean;
  sortMode: string;
  themeMode: ThemeMode;
  language: string | null;
  hasCompletedOnboarding: boolean;
  dateHeaderFormat: string;
  soundEnabled: boolean;
  hapticsEnabled: boolean;
  calendarCollapsed: boolean;
  newTaskPosition: NewTaskPosition;
  lastKeyboardHeight?: number;
  composerSlotLeft: string;
  composerSlotRight: string;
  separateNotes: boolean;
  editOnTap: boolean;
  showTrailingDays: boolean;
  highlightTrailing: boolean;
  shortListNames: boolean;
  defaultListIdMobile: string | null;
  hideCompletedMobile: boolean;
  /** Whether the user shares diagnostics. Null means that the user was never asked, which counts as no. */
  telemetryEnabledMobile: boolean | null;
  notifyAssignments: boolean | null;
  notifyShareInvites: boolean | null;
  notifyAssignmentsGrouped: boolean | null;
}

/** An attachment as its row holds it: flags stay 0 and 1. */
export interface Attachment {
  id: string;
  taskId: string;
  kind?: 'image' | 'video' | 'file' | string | null;
  fileName?: string | null;
  originalName?: string | null;
  thumbName?: string | null;
  originThumbName?: string | null;
  remoteThumbName?: string | null;
  mimeType?: string | null;
  width?: number | null;
  height?: number | null;
  durationMs?: number | null;
  fileSize?: number | null;
  status: 'pending' | 'ready' | 'failed' | 'remote' | string;
  createdDate: string;
  updatedDate: string;
  sortOrder: number;
  uploadStatus?: string | null;
  uploadedAt?: string | null;
  uploadAttempts?: number | null;
  uploadError?: string | null;
  hasRemoteThumbnail?: number | null;
  /** The service's id of the attachment, not an address. */
  remoteUrl?: string | null;
  deletedAt?: string | null;
}

export type DayBuckets<Row> = Record<string, Row[]>;

export type EntityType = 'task' | 'list' | 'note' | 'bookmark' | 'schedule_option' | 'settings';
export type Operation = 'insert' | 'update' | 'delete';
export type ChangePayload = Record<string, unknown>;

/** One changed record as a push sends it and a pull brings it. */
export interface SyncChange {
  entityType: EntityType;
  entityId: string;
  operation: Operation;
  payload: ChangePayload | null;
  clientTimestamp: string;
  /** When each field was changed, if they were changed at different times. */
  fieldTimes?: Record<string, string>;
  /** Only for a delete: the record may still exist, but it is no longer shared with the user. */
  isUnshared?: boolean;
}

/** The one change that a push sends for a record. */
export interface PendingChange extends SyncChange {
  id: number;
  /**
   * Fields that were changed earlier than the rest. They are sent first, each group with the row's `updatedDate` at
   * that time.
   */
  earlier?: ChangePayload[];
  /** Every unsent row of the change log that this change stands for. */
  coveredIds: number[];
}

export interface ChangeLogRow {
  id: number;
  entityType: EntityType;
  entityId: string;
  operation: Operation;
  payload: string | null;
  clientTimestamp: string;
  synced?: number;
}

export interface SyncMeta {
  clientId: string;
  lastSyncedCursor: string | null;
  initialUploadCompleted: boolean;
}

export type ListPrefField = 'sortKey' | 'color' | 'hiddenFromAll' | 'sortMode';

/** The signed-in user's own values for a list; null removes a value, an absent field is left alone. */
export interface ListUserPrefs {
  sortKey?: string | null;
  color?: string | null;
  hiddenFromAll?: boolean | null;
  sortMode?: string | null;
}
