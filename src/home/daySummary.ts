import type { TFunction } from 'i18next';
import { compareSortKey } from '../day/rowOrder';
import { isPlannedForToday } from '../daylist/plannedForToday';
import type { DayBuckets, Task } from '../db/records';
import { fromMarkingFormat, generateDay, getMonthName, getWeekdayName } from '../lib/dates';

// The daily greeting: the date, a title and a line about the open tasks.

const YESTERDAY_WIN_THRESHOLD = 3;
const TODAY_LIGHT_MAX = 2;
/** The most characters that the names of planned tasks may take up in the title. */
const PLANNED_NAME_BUDGET = 30;
const YESTERDAY_WIN_VARIANTS = 4;
const YESTERDAY_WIN_BODY_VARIANTS = 3;
const TODAY_CLEAN_VARIANTS = 4;
const TODAY_LIGHT_VARIANTS = 4;

export interface DaySummaryModel {
  heroDay: string;
  heroWeekday: string;
  heroMonth: string;
  carriedCount: number;
  newCount: number;
  title: string;
  message: string;
}

export interface TodaySplit {
  /** Open tasks that were carried over from an earlier day. */
  carried: number;
  /** Open tasks of today that were not carried over from an earlier day. */
  fresh: number;
  /** How many of the `fresh` tasks the user had planned for today on an earlier day. */
  planned: number;
  plannedTitles: string[];
}

export type GreetingBucket = 'yesterdayWin' | 'todayClean' | 'todayLight' | null;
type Translate = TFunction;
interface Below {
  3: 0 | 1 | 2;
  4: 0 | 1 | 2 | 3;
}
type Pick = <Variants extends keyof Below>(variants: Variants) => Below[Variants];

const tidy = (text: string) => text.replace(/\s+/g, ' ').trim();

function splitTodayTasks(tasks: readonly Task[], today: string): TodaySplit {
  const open = tasks.filter((task) => !task.completed);
  const isCarried = (task: Task) => !!task.firstDueDate && task.firstDueDate < today;
  const fresh = open.filter((task) => !isCarried(task));
  const planned = fresh
    .filter((task) => isPlannedForToday(task, today))
    .sort((a, b) => Number(!!b.pinned) - Number(!!a.pinned) || compareSortKey(a.sortKey, b.sortKey));
  return {
    carried: open.length - fresh.length,
    fresh: fresh.length,
    planned: planned.length,
    plannedTitles: planned.map(({ text }) => tidy(text)),
  };
}

/** The names of planned tasks to put in the title, a long one shortened; null when they do not fit. */
function plannedNames(titles: readonly string[]): string[] | null {
  if (!titles.length || titles.length > 2 || titles.some((title) => !title)) return null;
  const lengths = titles.map((title) => [...title].length);
  if (lengths.reduce((sum, length) => sum + length, 0) <= PLANNED_NAME_BUDGET) return [...titles];
  if (titles.length > 1) return null;
  const start = [...titles[0]].slice(0, PLANNED_NAME_BUDGET - 1).join('');
  return [`${start.replace(/[\s\u200d]+$/, '')}…`];
}

function greetingBucket(day: { yesterdayCompleted: number; todayIncomplete: number }): GreetingBucket {
  if (day.yesterdayCompleted >= YESTERDAY_WIN_THRESHOLD) return 'yesterdayWin';
  if (day.todayIncomplete === 0) return 'todayClean';
  return day.todayIncomplete <= TODAY_LIGHT_MAX ? 'todayLight' : null;
}

const joinParts = (t: Translate, parts: string[]) =>
  parts.length ? parts.reduce((carried, next) => t('summaryCard.parts', { carried, new: next })) : '';

/** A title and a line that count the day's open tasks; null if there are none. */
function summaryLines(t: Translate, split: TodaySplit): { title: string; body: string } | null {
  const { carried, fresh, planned } = split;
  if (!carried && !fresh) return null;
  const unplanned = fresh - planned;
  const parts = [
    ...(carried ? [t('summaryCard.carriedPart', { count: carried })] : []),
    ...(planned ? [t('summaryCard.plannedPart', { count: planned })] : []),
    ...(unplanned > 0 ? [t('summaryCard.newPart', { count: unplanned })] : []),
  ];
  if (parts.length > 1)
    return { title: t('summaryCard.tasksToday', { count: carried + fresh }), body: joinParts(t, parts) };
  if (carried) return { title: t('summaryCard.carriedOnly', { count: carried }), body: '' };
  if (planned) return { title: t('summaryCard.plannedOnly', { count: planned }), body: '' };
  return { title: t('summaryCard.tasksToday', { count: fresh }), body: '' };
}

/** The title and body of `summaryLines` as one sentence; empty when there are none. */
function countsSentence(t: Translate, split: TodaySplit): string {
  const lines = summaryLines(t, split);
  if (!lines) return '';
  return lines.body ? t('summaryCard.sentence', { total: lines.title, parts: lines.body }) : lines.title;
}

function heroFor(day: string): Hero {
  const date = fromMarkingFormat(day);
  return {
    heroDay: String(date.getDate()),
    heroWeekday: getWeekdayName(date).toLowerCase(),
    heroMonth: getMonthName(date),
  };
}

type Hero = { heroDay: string; heroWeekday: string; heroMonth: string };

export interface DaySummaryArgs {
  todayDate: string;
  tasksByDate: DayBuckets<Task>;
  t: Translate;
  pick?: Pick;
  /** Whether the title may name planned tasks. */
  names?: boolean;
}

const pickAny: Pick = (variants) => Math.floor(Math.random() * variants) as never;

function plannedText(t: Translate, names: string[], split: TodaySplit) {
  const { carried, fresh, planned } = split;
  const others = fresh - planned;
  const parts = [
    ...(carried ? [t('summaryCard.carriedPart', { count: carried })] : []),
    ...(others > 0 ? [t('summaryCard.newPart', { count: others })] : []),
  ];
  const total = t('summaryCard.tasksToday', { count: carried + fresh });
  return {
    title:
      names.length === 1
        ? t('summaryCard.plannedOne', { name: names[0] })
        : t('summaryCard.plannedTwo', { first: names[0], second: names[1] }),
    message: parts.length ? t('summaryCard.sentence', { total, parts: joinParts(t, parts) }) : '',
  };
}

function greetingText(t: Translate, bucket: GreetingBucket, split: TodaySplit, yesterdayCompleted: number, pick: Pick) {
  const sentence = countsSentence(t, split);
  switch (bucket) {
    case 'yesterdayWin':
      return {
        title: t(`dailyGreeting.yesterdayWin_${pick(YESTERDAY_WIN_VARIANTS)}`, { count: yesterdayCompleted }),
        message: sentence || t(`dailyGreeting.yesterdayWin_body_${pick(YESTERDAY_WIN_BODY_VARIANTS)}`),
      };
    case 'todayClean':
      return { title: t(`dailyGreeting.todayClean_${pick(TODAY_CLEAN_VARIANTS)}`), message: '' };
    case 'todayLight':
      return { title: t(`dailyGreeting.todayLight_${pick(TODAY_LIGHT_VARIANTS)}`), message: sentence };
    default: {
      const lines = summaryLines(t, split);
      return { title: lines?.title ?? '', message: lines?.body ?? '' };
    }
  }
}

function buildSummaryModel(args: DaySummaryArgs): { model: DaySummaryModel; named: boolean } {
  const { todayDate, tasksByDate, t, pick = pickAny, names = true } = args;
  const yesterday = tasksByDate[generateDay(todayDate, -1)] ?? [];
  const yesterdayCompleted = yesterday.filter((task) => task.completed).length;
  const split = splitTodayTasks(tasksByDate[todayDate] ?? [], todayDate);
  const bucket = greetingBucket({ yesterdayCompleted, todayIncomplete: split.carried + split.fresh });
  const planned = names ? plannedNames(split.plannedTitles) : null;
  const text = planned ? plannedText(t, planned, split) : greetingText(t, bucket, split, yesterdayCompleted, pick);
  return {
    model: { ...heroFor(todayDate), carriedCount: split.carried, newCount: split.fresh, ...text },
    named: !!planned,
  };
}

/** `card` is shown on the screen. `record` is sent to the service, so it does not name any tasks. */
export function buildDaySummary(args: DaySummaryArgs): { card: DaySummaryModel; record: DaySummaryModel } {
  const { model, named } = buildSummaryModel(args);
  return { card: model, record: named ? buildSummaryModel({ ...args, names: false }).model : model };
}

export function summaryCardShows({ hasCompletedOnboarding }: { hasCompletedOnboarding: boolean }): boolean {
  return hasCompletedOnboarding === true;
}
