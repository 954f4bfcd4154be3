import { clamp01 } from '../lib/rubberBand';
import { deepenToContrast, INK_DARK } from '../ui/colorContrast';
import { STORY_BEAT_MS } from './storyMotion';
import type { StoryLeg } from './storyPill';

// The second page's story: tasks leave a pile for the days that they belong to. Day 0 is the day on which the story
// begins, column 0 the first day of the strip's first week.

export interface WeekTask {
  id: string;
  titleKey: string;
  day: number;
  /** An index into `DEMO_LIST_COLORS`. */
  list: number;
  /** The day that the task was planned for originally. */
  firstDay: number;
  done: boolean;
}

export interface StoryWeek {
  /** "pile" while all tasks still lie on today's page and no day has dots. */
  phase: 'pile' | 'sorted';
  today: number;
  /** The column of day 0, the day on which the story begins. */
  column0: number;
  tasks: WeekTask[];
}

export interface DayDot {
  list: number;
  done: boolean;
}

export type StoryBeat = { beat: 'sort' } | { beat: 'tick'; id: string } | { beat: 'pass' };

const DEMO_TASKS = [
  { id: 'parcel', titleKey: 'onboarding.daysDemo.parcel', day: 0, list: 0 },
  { id: 'gift', titleKey: 'onboarding.daysDemo.gift', day: 1, list: 1 },
  { id: 'rent', titleKey: 'onboarding.daysDemo.rent', day: 2, list: 0 },
  { id: 'birthday', titleKey: 'onboarding.daysDemo.birthday', day: 4, list: 1 },
];

export const DEMO_LIST_COLORS = ['#7BA5FF', '#F27562'];
/** The least contrast between a dot and the panel behind it. */
const DOT_MIN_CONTRAST = 3;
export const WEEK_DAYS = 7;
export const STRIP_COLUMNS = 2 * WEEK_DAYS;
export const STORY: readonly StoryBeat[] = [
  { beat: 'sort' },
  { beat: 'tick', id: 'parcel' },
  { beat: 'pass' },
  { beat: 'pass' },
];
/** The pause after the last row has arrived and before the heading changes. */
export const SORTED_HOLD_MS = STORY_BEAT_MS;
const FLIGHT_SCALE = 0.08;
const FLIGHT_FADE_FROM = 0.6;
const FLIGHT_GONE_AT = 0.85;
/** After this share of its flight to a day, a row gives way to the dot of that day. */
export const FLIGHT_HANDOFF = 0.65;

export function initialWeek(todayWeekday: number, firstDayOfWeek: number): StoryWeek {
  return {
    phase: 'pile',
    today: 0,
    column0: (todayWeekday - firstDayOfWeek + WEEK_DAYS) % WEEK_DAYS,
    tasks: DEMO_TASKS.map((task) => ({ ...task, firstDay: task.day, done: false })),
  };
}

export const columnOf = (week: StoryWeek, day: number): number => week.column0 + day;
export const dayAt = (week: StoryWeek, column: number): number => column - week.column0;
/** The week to which a column of the strip belongs: 0 for the first, 1 for the second. */
export const weekPageOf = (column: number): number => Math.floor(column / WEEK_DAYS);

export function sortPile(week: StoryWeek): StoryWeek {
  return week.phase === 'sorted' ? week : { ...week, phase: 'sorted' };
}

/** The tasks that leave the pile, each with its row in the pile as `slot`. */
export function pileLeaving(week: StoryWeek): (WeekTask & { slot: number })[] {
  return week.tasks.map((task, slot) => ({ ...task, slot })).filter(({ day }) => day !== week.today);
}

/** The week with only the tasks that have already reached their days, for the dots under the dates. */
export function landedMarks(week: StoryWeek, ids: readonly string[]): StoryWeek {
  return { ...week, tasks: week.tasks.filter(({ id }) => ids.includes(id)) };
}

/** Returns the same object when there is nothing to tick. */
export function tick(week: StoryWeek, id: string): StoryWeek {
  if (!week.tasks.some((task) => task.id === id && !task.done)) return week;
  return { ...week, tasks: week.tasks.map((task) => (task.id === id ? { ...task, done: true } : task)) };
}

export function passDay(week: StoryWeek): { state: StoryWeek; carried: string[] } {
  const today = week.today + 1;
  const moves = (task: WeekTask) => task.day === week.today && !task.done;
  return {
    state: { ...week, today, tasks: week.tasks.map((task) => (moves(task) ? { ...task, day: today } : task)) },
    carried: week.tasks.filter(moves).map(({ id }) => id),
  };
}

/** Tasks carried over from earlier days come first, the oldest on top. */
export function tasksOn(week: StoryWeek, day: number): WeekTask[] {
  const lying = week.tasks.filter((task) => task.day === day);
  const brought = lying.filter(({ firstDay }) => firstDay < day).sort((a, b) => a.firstDay - b.firstDay);
  return [...brought, ...lying.filter(({ firstDay }) => firstDay >= day)];
}

export function pageRows(week: StoryWeek, day: number): WeekTask[] {
  if (week.phase === 'sorted') return tasksOn(week, day);
  return day === week.today ? week.tasks : [];
}

/** One dot for each list with tasks on the day. A past day's dot also tells whether all tasks of the list were done. */
export function dayDots(week: StoryWeek, day: number): DayDot[] {
  if (week.phase === 'pile') return [];
  const tasks = tasksOn(week, day);
  return DEMO_LIST_COLORS.flatMap((_color, list) => {
    const own = tasks.filter((task) => task.list === list);
    return own.length ? [{ list, done: day < week.today && own.every(({ done }) => done) }] : [];
  });
}

export function demoDotColor(list: number, background: string): string {
  return deepenToContrast(DEMO_LIST_COLORS[list], INK_DARK, [background], DOT_MIN_CONTRAST);
}

/** How far the strip has slid to its second week, 0 to 1. */
export function stripWeekShift(position: number): number {
  'worklet';
  return clamp01(position - (WEEK_DAYS - 1));
}

export function discProximity(position: number, column: number): number {
  'worklet';
  return clamp01(1 - 2 * Math.abs(position - column));
}

export function todayMark(today: number, column: number): number {
  'worklet';
  return clamp01(1.5 - 2 * Math.abs(today - column));
}

/** The look of a row that flies from the pile to its day. */
export function sortFlight(
  progress: number,
  reduceMotion: boolean,
): { travel: number; scale: number; opacity: number } {
  'worklet';
  const t = clamp01(progress);
  if (reduceMotion) return { travel: 0, scale: 1, opacity: 1 - t };
  return {
    travel: t,
    scale: 1 - (1 - FLIGHT_SCALE) * t,
    opacity: clamp01((FLIGHT_GONE_AT - t) / (FLIGHT_GONE_AT - FLIGHT_FADE_FROM)),
  };
}

/** The x position of a column's middle. All days of the second week count as one column just past the right edge. */
export function flightX(column: number, width: number): number {
  'worklet';
  return ((Math.min(column, WEEK_DAYS) + 0.5) * width) / WEEK_DAYS;
}

interface LegTimes {
  sortMs: number;
  punchlineMs: number;
  strikeMs: number;
  /** How long the change to the next day takes. */
  motionMs: number;
  holdBefore(beat: StoryBeat, previous: StoryBeat): number;
}

export function storyLegs({ sortMs, punchlineMs, strikeMs, motionMs, holdBefore }: LegTimes): StoryLeg[] {
  return STORY.flatMap((step, beat) => {
    const legs: StoryLeg[] = beat > 0 ? [{ beat, leg: 'hold', ms: holdBefore(step, STORY[beat - 1]) }] : [];
    if (step.beat !== 'sort')
      return [...legs, { beat, leg: step.beat, ms: step.beat === 'tick' ? strikeMs : motionMs }];
    return [
      ...legs,
      { beat, leg: 'sort', ms: sortMs },
      { beat, leg: 'sorted', ms: SORTED_HOLD_MS },
      { beat, leg: 'punchline', ms: punchlineMs },
    ];
  });
}
