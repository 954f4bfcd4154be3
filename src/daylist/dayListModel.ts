import { elapsedAge, reminderDueMs } from '../notifications/reminderDates';
import type { ModelTransition } from './dayListTransitions';
import type { DayRow } from './dayRow';
import { isCompletedToggle } from './hideCompleted';
import {
  bookmarkFragment,
  noteFragment,
  type RowEnv,
  type RowState,
  taskFragment,
  toggleFragment,
} from './rowFragments';

// The text in which a day page hands its rows to the list view: one JSON object, keys short and left out when they do
// not apply. A flag is the number 1.

type Flag = 1;
export type FragmentKind = 'task' | 'note' | 'bookmark' | 'toggle';

/** The last attachment of a task. */
export interface RowChip {
  /** How many attachments the task has. */
  n: number;
  /** The thumbnail's address. */
  u?: string;
  /** For a file without a thumbnail: the label and the colour of the tile that stands in for it. */
  fl?: string;
  fc?: string;
  /** Set for a video. */
  v?: Flag;
  /** The state of the upload: "u" while it is under way, "f" when it has failed. */
  s?: 'u' | 'f';
}

/** A person whom a task is assigned to. Empty for a person whom the device does not know. */
export interface RowAvatar {
  /** The picture's address on the device. */
  u?: string;
  /** The first letter of the person's name, shown while there is no picture. */
  i?: string;
}

export interface RowFragment {
  id: string;
  k: FragmentKind;
  /** A serial number that changes whenever the row is formatted again; 0 for a row outside a list. */
  r: number;
  t: string;
  /** `t` is a placeholder, as the row has no text. */
  h?: Flag;
  /** Links in `t`: start and end in UTF-16 code units, end exclusive. */
  ln?: Array<[start: number, end: number]>;
  c?: Flag;
  p?: Flag;
  /** The colour of the item's list. */
  col?: string;
  /** The user may only read the row. */
  ro?: Flag;
  /** The reminder's time of day or, with `od`, how long ago it fell due. */
  tm?: string;
  od?: Flag;
  /** What a screen reader says; `ta` adds the days carried over. */
  a: string;
  ta?: string;
  /** Days carried over, and the share of the checkbox that they fill. */
  td?: number;
  tf?: number;
  /** The text of the mark on a task of today that the user had already planned on an earlier day. */
  pl?: string;
  ch?: RowChip;
  av?: RowAvatar[];
  /** Assignees beyond those in `av`. */
  avo?: number;
  /** The colour of the dot that marks a new row. */
  nw?: string;
  /** The user may drag the row. */
  dr?: Flag;
  ar?: Flag;
  /** The completed rows are shown below the toggle. */
  o?: Flag;
}

export interface DayListModel {
  v: number;
  /** The list numbers the events that it sends. This is the highest number that the page has handled. */
  ack?: number;
  /** The index of the last pinned row, which has the dividing line under it. */
  rule?: number;
  /** How to animate from the previous model. Without it, rows are updated in place. */
  transition?: 'swap' | 'arrival' | 'sync' | 'collapse' | 'expand';
  /** A "swap" replaces all rows without animation, except for the row with this id, which is animated in. */
  enter?: string;
  /** The ids of rows that the view folds away in an animation. They are no longer among `rows`. */
  fold?: string[];
  /** The offset to which the view scrolls by itself, to show the completed rows that were just revealed. */
  reveal?: number;
  rows: RowFragment[];
}

/** @offered All keys of a row, for other code that reads the JSON. */
export const ROW_KEYS = [
  ...(['id', 'k', 'r', 't', 'h', 'ln', 'c', 'p', 'col', 'ro', 'tm', 'od'] as const),
  ...(['a', 'ta', 'td', 'tf', 'pl', 'ch', 'av', 'avo', 'nw', 'dr', 'ar', 'o'] as const),
] satisfies Array<keyof RowFragment>;
/** @offered All keys of a row's `ch`. */
export const CHIP_KEYS = ['n', 'u', 'fl', 'fc', 'v', 's'] satisfies Array<keyof RowChip>;
/** @offered All keys of an entry in a row's `av`. */
export const AVATAR_KEYS = ['u', 'i'] satisfies Array<keyof RowAvatar>;
/** @offered All keys of a model, in the order in which they are written. */
export const MODEL_KEYS = ['v', 'ack', 'rule', 'transition', 'enter', 'fold', 'reveal', 'rows'] satisfies Array<
  keyof DayListModel
>;

/** What differs from one model to the next, beside the rows themselves. */
export interface ModelChange {
  v?: number;
  ack?: number;
  transition?: ModelTransition;
  fold?: readonly string[];
  reveal?: number | null;
}

export interface ModelOptions extends ModelChange {
  nowMs: number;
  isNew(id: string): boolean;
  /** Returns the same array until the attachments change, even if it is empty: the cache compares by identity. */
  attachmentsOf(taskId: string): RowState['attachments'];
  thumbOf: RowState['thumbOf'];
  avatarOf: RowState['avatarOf'];
  /** Increases whenever a thumbnail or an avatar was loaded, so that rows which show one are formatted again. */
  mediaVersion?: number;
  onUnknownAssignee(): void;
}

const NO_ATTACHMENTS: RowState['attachments'] = [];
const NO_MEDIA = -1;

interface FragmentCacheEntry {
  env: RowEnv;
  isNew: boolean;
  attachments: RowState['attachments'];
  dueMs: number;
  ageKey: string;
  /** The media version that the row was built with; −1 for a row without thumbnail and avatars. */
  media: number;
  fragment: RowFragment;
  json: string;
}

// Keyed by row record. Records are immutable: a changed row has a new record, and so no cached text. All pages share
// the cache.
const fragments = new WeakMap<object, FragmentCacheEntry>();
let lastSerial = 0;

export function rowKind({ _kind }: DayRow): FragmentKind {
  switch (_kind) {
    case 'task':
    case 'note':
    case 'bookmark':
      return _kind;
    case 'completedToggle':
    case 'allClear':
      return 'toggle';
  }
}

const dueMsOf = (row: DayRow) =>
  row._kind === 'task' && row.time && !row.completed ? reminderDueMs(row.time) : Number.NaN;

function stateOf(row: DayRow, options: ModelOptions, dueMs: number, env: RowEnv): RowState {
  const kind = rowKind(row);
  const { thumbOf, avatarOf, onUnknownAssignee } = options;
  return {
    isNew: kind !== 'toggle' && options.isNew(row.id),
    attachments: kind === 'task' ? options.attachmentsOf(row.id) : NO_ATTACHMENTS,
    age: elapsedAge(dueMs, options.nowMs, env.todayDate),
    thumbOf,
    avatarOf,
    onUnknownAssignee,
  };
}

function fragmentOf(row: DayRow, env: RowEnv, state: RowState): RowFragment {
  switch (row._kind) {
    case 'note':
      return noteFragment(row, env, state);
    case 'bookmark':
      return bookmarkFragment(row, env, state);
    case 'task':
      return taskFragment(row, env, state);
    case 'completedToggle':
      return toggleFragment(row, env);
    case 'allClear':
      throw new Error('The all-clear block is drawn by itself');
  }
}

/** Formats a single row outside a list, without the cache. */
export function buildRow(row: DayRow, env: RowEnv, options: ModelOptions): RowFragment {
  return fragmentOf(row, env, stateOf(row, options, dueMsOf(row), env));
}

interface FormattedRow {
  fragment: RowFragment;
  json: string;
  /** When the row must be formatted again, as its reminder falls due or ages: epoch milliseconds, or Infinity. */
  wakeAtMs: number;
}

/** Memoized: returns the same fragment until something that it shows has changed. */
export function formatRow(row: DayRow, env: RowEnv, options: ModelOptions): FormattedRow {
  const cached = fragments.get(row);
  const dueMs = cached ? cached.dueMs : dueMsOf(row);
  const state = stateOf(row, options, dueMs, env);
  const { isNew, attachments, age } = state;
  const ageKey = age ? `${age.unit}${age.n}` : '';
  const wakeAtMs = age?.changesAtMs ?? (Number.isFinite(dueMs) ? dueMs : Infinity);
  const mediaVersion = options.mediaVersion ?? 0;
  if (
    cached?.env === env &&
    cached.isNew === isNew &&
    cached.attachments === attachments &&
    cached.ageKey === ageKey &&
    (cached.media === NO_MEDIA || cached.media === mediaVersion)
  )
    return { fragment: cached.fragment, json: cached.json, wakeAtMs };

  const fragment = fragmentOf(row, env, state);
  fragment.r = ++lastSerial;
  const json = JSON.stringify(fragment);
  const media = fragment.av || fragment.ch ? mediaVersion : NO_MEDIA;
  fragments.set(row, { env, isNew, attachments, dueMs, ageKey, media, fragment, json });
  return { fragment, json, wakeAtMs };
}

/**
 * The index of the last pinned row, which gets the dividing line; −1 if no row is pinned, or if the toggle or nothing
 * follows the pinned rows.
 */
export function zoneRuleIndexFor(rows: readonly DayRow[]): number {
  const pinned = rows.filter((row) => !isCompletedToggle(row) && !row.completed && row.pinned).length;
  return !pinned || pinned >= rows.length || isCompletedToggle(rows[pinned]) ? -1 : pinned - 1;
}

/** The model without its rows. */
function modelEnvelope(rows: readonly DayRow[], change: ModelChange): Omit<DayListModel, 'rows'> {
  const { v = 0, ack = 0, transition, fold, reveal } = change;
  const rule = zoneRuleIndexFor(rows);
  const envelope: Omit<DayListModel, 'rows'> = { v };
  if (ack > 0) envelope.ack = ack;
  if (rule >= 0) envelope.rule = rule;
  if (transition && transition.kind !== 'update') envelope.transition = transition.kind;
  if (transition?.enter != null) envelope.enter = transition.enter;
  if (fold?.length) envelope.fold = [...fold];
  if (Number.isFinite(reveal)) envelope.reveal = reveal as number;
  return envelope;
}

/**
 * Returns the JSON for the list, and the time at which it has to be built again because a reminder falls due or ages.
 * Rows that have not changed keep their serial number, by which the list recognises them.
 */
export function buildDayListModel(
  rows: readonly DayRow[],
  env: RowEnv,
  options: ModelOptions,
): { model: string; wakeAtMs: number } {
  const texts = rows.map((row) => formatRow(row, env, options));
  const envelope = JSON.stringify(modelEnvelope(rows, options));
  return {
    model: `${envelope.slice(0, -1)},"rows":[${texts.map(({ json }) => json).join(',')}]}`,
    wakeAtMs: Math.min(Infinity, ...texts.map((text) => text.wakeAtMs)),
  };
}
