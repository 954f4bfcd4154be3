import type { TFunction } from 'i18next';
import { parseUtcMillis } from '../db/values';
import { formatShortMonthDay, fromMarkingFormat, generateDay, getWeekDayAbbr, isDayKey } from '../lib/dates';
import type { SharedWithMeEntry } from '../sharing/records';
import { type Burst, burstOf } from './burst';
import { localDayOf } from './dayJournal';
import { countsAsUnread } from './feedOrder';
import type { NotificationItem, PendingFeedEntry } from './records';

// The feed as the notifications screen shows it: what is new, then day by day.

const DAY_SUMMARY = 'day_summary';
const REMINDER_RANG = 'reminder_rang';

/** An entry that still waits to be posted is shown as the notification that it will become. */
export type TimelineRow = NotificationItem & { pending?: true };

interface Placed {
  /** Stays the same for as long as the item is in the list. */
  key: string;
  /** Time of the item in epoch milliseconds; 0 or NaN when it has none. */
  at: number;
}

export interface StatusItem extends Placed {
  kind: 'status';
}

export interface LabelItem extends Placed {
  kind: 'label';
  label: string;
  count: number;
  a11y: string;
  first: boolean;
}

export interface DayItem extends Placed {
  kind: 'day';
  day: string;
  label: string;
  /** What became of the day's tasks, such as "3 done · 1 carried on"; may be empty. */
  numbers: string;
  /** Whether all tasks of the day were done. */
  allDone: boolean;
  first: boolean;
}

export interface EventItem extends Placed {
  kind: 'event';
  section: 'new' | 'earlier';
  day: string | null;
  row: TimelineRow;
  burst: Burst | null;
  first: boolean;
  last: boolean;
}

export type TimelineItem = StatusItem | LabelItem | DayItem | EventItem;

export type OpenTarget =
  | { kind: 'day'; day: string }
  | { kind: 'invites' }
  | { kind: 'burst' }
  | { kind: 'share'; resourceType: 'list' | 'note'; resourceId: string }
  | { kind: 'task'; taskId: string };

const NO_IDS: ReadonlySet<string> = new Set();

export const isUnread = (row: NotificationItem | null | undefined): boolean => !!row && countsAsUnread(row);

const isWaitingInvite = ({ type, data }: NotificationItem, waiting: ReadonlySet<string>) =>
  type === 'share_invite' && !!data?.shareId && waiting.has(data.shareId);

/** When the row's event happened, in epoch milliseconds; NaN when that cannot be read. */
function eventMillis({ type, data, createdAt }: NotificationItem): number {
  const rangAt = type === REMINDER_RANG ? parseUtcMillis(data?.at) : Number.NaN;
  return Number.isNaN(rangAt) ? parseUtcMillis(createdAt) : rangAt;
}

/** The day under which a row is listed. Callers that know the time of its event pass that as `at`. */
function dayOfRow(row: NotificationItem, at = eventMillis(row)): string | null {
  const { type, data } = row;
  return type === DAY_SUMMARY && isDayKey(data?.date) ? data.date : localDayOf(at);
}

/** Shows a waiting entry as a notification. The real one later takes its place in the list by the same dedupe key. */
function pendingAsRow({ type, dedupeKey, title, body, data, createdAt }: PendingFeedEntry): TimelineRow {
  return {
    id: `pending:${dedupeKey}`,
    type,
    title: title ?? '',
    body: body ?? '',
    actor: null,
    entityType: null,
    entityId: null,
    data: data ?? null,
    createdAt,
    readAt: createdAt,
    quiet: true,
    dedupeKey,
    pending: true,
  };
}

const dayAfter = (day: string, today: string, by: number) => isDayKey(today) && day === generateDay(today, by);

function dayLabel(day: string, today: string, t: TFunction): string {
  if (day === today) return t('notifications.day.today');
  if (dayAfter(day, today, -1)) return t('notifications.day.yesterday');
  const date = fromMarkingFormat(day);
  return t('notifications.day.dated', {
    weekday: getWeekDayAbbr(date.getDay()),
    date: formatShortMonthDay(date.getTime()),
  });
}

/** The name of a task's day, such as "Tomorrow"; empty when the task has none. */
export function taskDayLabel(day: unknown, today: string, t: TFunction): string {
  if (!isDayKey(day)) return '';
  if (day === today) return t('notifications.day.today');
  if (dayAfter(day, today, 1)) return t('notifications.day.tomorrow');
  if (dayAfter(day, today, -1)) return t('notifications.day.yesterday');
  return formatShortMonthDay(fromMarkingFormat(day).getTime());
}

const countOf = (value: unknown) => (typeof value === 'number' ? value : 0);
type Counts = Record<string, unknown> | null | undefined;

/** How many tasks a day began with, such as "5 tasks · 2 carried over"; empty when there were none. */
function openLine(open: Counts, t: TFunction): string {
  const carried = countOf(open?.carried);
  const count = carried + countOf(open?.fresh);
  if (count <= 0) return '';
  const tasks = t('notifications.day.tasksPart', { count });
  if (carried <= 0) return tasks;
  return t('notifications.day.openParts', { tasks, carried: t('summaryCard.carriedPart', { count: carried }) });
}

/** What became of a day's tasks, such as "3 done · 1 carried on"; empty when there were none. */
function closeLine(close: Counts, t: TFunction): string {
  const done = countOf(close?.done);
  const left = countOf(close?.carriedOn);
  const carriedOn = left > 0 ? t('notifications.day.carriedOnPart', { count: left }) : '';
  if (done <= 0) return carriedOn;
  if (!carriedOn) return t('notifications.day.allDone', { tasks: t('notifications.day.tasksPart', { count: done }) });
  return t('notifications.day.closeParts', { done: t('notifications.day.donePart', { count: done }), carriedOn });
}

function dayNumbers(
  { data }: NotificationItem,
  day: string,
  today: string,
  t: TFunction,
): Pick<DayItem, 'numbers' | 'allDone'> {
  const closed = day < today ? closeLine(data?.close, t) : '';
  if (!closed) return { numbers: openLine(data?.open, t), allDone: false };
  return { numbers: closed, allDone: countOf(data?.close?.done) > 0 && countOf(data?.close?.carriedOn) <= 0 };
}

interface TimelineInputs {
  /** The feed's notifications, newest first. */
  rows: ReadonlyArray<NotificationItem | null | undefined>;
  pending: Readonly<Record<string, PendingFeedEntry>>;
  todayDate: string;
  t: TFunction;
  /** Notifications that were unread at some time during this visit: they stay among the new ones until it ends. */
  newIds?: ReadonlySet<string>;
  /** Invitations shown as cards during this visit: once answered they go to their day, not among the new ones. */
  cardIds?: ReadonlySet<string>;
  /** Shares that still wait for an answer; the screen shows them above the timeline. */
  waiting?: ReadonlySet<string>;
}

interface Day extends Pick<DayItem, 'numbers' | 'allDone'> {
  summaryAt: number;
  events: EventItem[];
}

function rowsToTell({ rows, pending }: TimelineInputs): TimelineRow[] {
  const present = rows.filter((row) => !!row);
  const known = new Set(present.map(({ dedupeKey }) => dedupeKey));
  const waiting = Object.values(pending).filter(({ dedupeKey }) => dedupeKey && !known.has(dedupeKey));
  return [...present, ...waiting.map(pendingAsRow)];
}

function eventOf(row: TimelineRow, section: EventItem['section']): EventItem {
  const at = eventMillis(row);
  return {
    kind: 'event',
    section,
    key: row.dedupeKey ? `key:${row.dedupeKey}` : row.id,
    day: dayOfRow(row, at),
    row,
    burst: burstOf(row),
    at,
    first: false,
    last: false,
  };
}

/** Sorts the events, newest first, and marks the first and the last one. */
function inOrder(events: EventItem[]): EventItem[] {
  events.sort((a, b) => (b.at || 0) - (a.at || 0) || (a.row.id > b.row.id ? -1 : 1));
  if (events.length) {
    events[0].first = true;
    events[events.length - 1].last = true;
  }
  return events;
}

function tellDays(days: Map<string, Day>, { todayDate, t }: TimelineInputs): TimelineItem[] {
  const keys = [...days.keys()].sort().reverse();
  return keys.flatMap((day, index) => {
    const { numbers, allDone, summaryAt, events } = days.get(day)!;
    const head: DayItem = {
      kind: 'day',
      key: `head:${day}`,
      day,
      label: dayLabel(day, todayDate, t),
      numbers,
      allDone,
      first: index === 0,
      at: Math.max(summaryAt || 0, ...events.map(({ at }) => at || 0)),
    };
    return [head, ...inOrder(events)];
  });
}

export function timelineItems(inputs: TimelineInputs): TimelineItem[] {
  const { todayDate, t, newIds = NO_IDS, cardIds = NO_IDS, waiting = NO_IDS } = inputs;
  const news: EventItem[] = [];
  const days = new Map<string, Day>();
  const dayOf = (day: string) => {
    let told = days.get(day);
    if (!told) days.set(day, (told = { numbers: '', allDone: false, summaryAt: Number.NaN, events: [] }));
    return told;
  };

  for (const row of rowsToTell(inputs)) {
    if (isWaitingInvite(row, waiting)) continue;
    if (row.type === DAY_SUMMARY) {
      const day = dayOfRow(row);
      const told = day ? dayNumbers(row, day, todayDate, t) : null;
      if (day && told?.numbers && !days.get(day)?.numbers)
        Object.assign(dayOf(day), told, { summaryAt: parseUtcMillis(row.createdAt) });
      continue;
    }
    const isNew = newIds.has(row.id) && !cardIds.has(row.id);
    const event = eventOf(row, isNew ? 'new' : 'earlier');
    if (isNew) news.push(event);
    else if (event.day) dayOf(event.day).events.push(event);
  }

  const items: TimelineItem[] = [];
  if (!news.length && !waiting.size && days.size) items.push({ kind: 'status', key: 'status', at: 0 });
  if (news.length) {
    inOrder(news);
    items.push({
      kind: 'label',
      key: 'label:new',
      label: t('notifications.section.new'),
      count: news.length,
      a11y: t('notifications.section.newA11y', { count: news.length }),
      first: !waiting.size,
      at: news[0].at,
    });
    for (const event of news) items.push(event);
  }
  if ((news.length || waiting.size) && days.size) {
    const label = t('notifications.section.earlier');
    items.push({ kind: 'label', key: 'label:earlier', label, count: 0, a11y: label, first: false, at: 0 });
  }
  return [...items, ...tellDays(days, inputs)];
}

/** Reuses the objects of unchanged items, so that the list re-renders only the others. */
export function keepUnchanged(before: readonly TimelineItem[], after: TimelineItem[]): TimelineItem[] {
  const known = new Map(before.map((item) => [item.key, item]));
  return after.map((item) => {
    const own = known.get(item.key);
    const isSame = own && Object.entries(item).every(([field, value]) => Object.is((own as any)[field], value));
    return isSame ? own : item;
  });
}

const isText = (value: unknown): value is string => typeof value === 'string' && value !== '';

function shareTarget(resourceType: unknown, resourceId: unknown): OpenTarget | null {
  if (!isText(resourceId) || (resourceType !== 'list' && resourceType !== 'note')) return null;
  return { kind: 'share', resourceType, resourceId };
}

/** Where a tap on a notification leads; null when nowhere. */
export function openTarget(
  row: NotificationItem,
  day: string | null,
  shareOf: (shareId: string) => Pick<SharedWithMeEntry, 'resourceType' | 'resourceId'> | null,
): OpenTarget | null {
  const { type, entityId, entityType, data } = row;
  switch (type) {
    case DAY_SUMMARY:
      return day ? { kind: 'day', day } : null;
    case 'share_invite': {
      if (isUnread(row)) return { kind: 'invites' };
      const share = data?.shareId ? shareOf(data.shareId) : null;
      return shareTarget(share?.resourceType, share?.resourceId);
    }
    case 'task_assigned':
    case 'assigned_task_completed':
      if (burstOf(row)) return { kind: 'burst' };
      return entityId ? { kind: 'task', taskId: entityId } : null;
    case REMINDER_RANG: {
      const taskId = data?.taskId ?? entityId;
      return isText(taskId) ? { kind: 'task', taskId } : null;
    }
    case 'share_accepted':
    case 'share_declined':
    case 'share_left':
      return shareTarget(data?.resourceType ?? entityType, entityId);
    default:
      return null;
  }
}

function withIds(seen: ReadonlySet<string>, rows: readonly NotificationItem[]): ReadonlySet<string> {
  const added = rows.filter(({ id }) => !seen.has(id));
  return added.length ? new Set([...seen, ...added.map(({ id }) => id)]) : seen;
}

/** Adds the ids of all unread notifications to `seen`. Returns `seen` itself when there are none to add. */
export function visitNewIds(seen: ReadonlySet<string>, items: readonly NotificationItem[]): ReadonlySet<string> {
  return withIds(seen, items.filter(isUnread));
}

/** Adds the ids of invitations that wait for an answer to `seen`. Returns `seen` itself when there are none to add. */
export function visitCardIds(
  seen: ReadonlySet<string>,
  items: readonly NotificationItem[],
  waiting: ReadonlySet<string>,
): ReadonlySet<string> {
  return withIds(
    seen,
    items.filter((item) => isWaitingInvite(item, waiting)),
  );
}

const BURST_ROW = 44;
const BURST_MORE = 32;
const BURST_FOOT = 8;
const TEXT_LINE = 20;

export const burstRowHeight = (fontScale = 1) => Math.max(BURST_ROW, Math.ceil(TEXT_LINE * fontScale) + 16);
export const burstMoreHeight = (fontScale = 1) => Math.max(BURST_MORE, Math.ceil(TEXT_LINE * fontScale) + 8);

export function burstHeight({ tasks, more }: Burst, fontScale = 1): number {
  return tasks.length * burstRowHeight(fontScale) + (more > 0 ? burstMoreHeight(fontScale) : 0) + BURST_FOOT;
}
