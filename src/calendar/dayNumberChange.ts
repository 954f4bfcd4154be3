import { clamp01 } from '../lib/rubberBand';
import { SHORT_FADE, SPRING_BOUNCY, SPRING_GENTLE, SPRING_SETTLE, type Spring, springArrivalMs } from '../ui/motion';

// Today's number in the header: what it shows, and how its digits change when another day begins.

export const DAY_NUMBER_VARIANTS = ['roll', 'flip', 'pop', 'tear'] as const;
export type DayNumberVariant = (typeof DAY_NUMBER_VARIANTS)[number];
export const DEFAULT_DAY_NUMBER_VARIANT: DayNumberVariant = 'roll';
/** Replaces all other variants while the system asks for reduced motion. */
export const REDUCED_VARIANT = 'fade';
export type DigitVariant = DayNumberVariant | typeof REDUCED_VARIANT;

/** The delay from one changing digit to the next. */
const DAY_NUMBER_STAGGER_MS = 60;
const TEAR_BEAT_MS = 90;
export const REST_SHIFT_SPRING = SPRING_SETTLE;

const FLIP_PERSPECTIVE = 300;
// Parameters of `dayDigitStyle`. The start and span of a fade are fractions of the animation's progress, from 0 to 1.
const POP_OUT_BY = 0.35;
const POP_OUT_SHRINK = 0.4;
const POP_IN_FADE_FROM = 0.1;
const POP_IN_FADE_SPAN = 0.3;
const POP_IN_FROM_SCALE = 0.3;
const TEAR_FADE_FROM = 0.3;
const TEAR_FADE_SPAN = 0.5;
/** How far a torn-off digit falls, in row heights. */
const TEAR_FALL = 0.7;
const TEAR_SWING_DEG = 24;
const TEAR_IN_FADE_SPAN = 0.3;
const TEAR_IN_FROM_SCALE = 0.5;
const ROLL_OUT_FADE_FROM = 0.5;
const ROLL_FADE_SPAN = 0.4;
const ROLL_IN_FADE_FROM = 0.1;

/** 1 is forward in time. */
export type DayDirection = 1 | -1;

/** What changes in the calendar's header from one day to another: the day alone, or the month as well. */
export function dayChangeKind(
  previous: string | null | undefined,
  next: string | null | undefined,
): { kind: 'none' | 'day' | 'month'; dir: DayDirection } {
  if (!previous || !next || previous === next) return { kind: 'none', dir: 1 };
  return { kind: previous.slice(0, 7) === next.slice(0, 7) ? 'day' : 'month', dir: next > previous ? 1 : -1 };
}

/** Half a period of the spring's oscillation: from the target to one side and back. */
function swingMs({ mass, stiffness, damping }: Spring): number {
  const ratio = damping / (2 * Math.sqrt(stiffness * mass));
  return (1000 * Math.PI) / (Math.sqrt(stiffness / mass) * Math.sqrt(1 - ratio * ratio));
}

/** How long today's number takes to change: until its second digit has arrived and swung back once. */
const DAY_NUMBER_LANDED_MS = Math.round(
  DAY_NUMBER_STAGGER_MS + springArrivalMs(SPRING_BOUNCY) + swingMs(SPRING_BOUNCY),
);
const MILESTONE_HOLD_MS = 120;

/** The daily card appears this long after a change of the day, once the animation of today's number has ended. */
export const dayChangeCardHoldMs = (reduceMotion: boolean): number =>
  (reduceMotion ? SHORT_FADE.duration : DAY_NUMBER_LANDED_MS) + MILESTONE_HOLD_MS;

/**
 * Shows the number `to` in place of today's, with the same animation as when a new day begins. If `to` is null, today's
 * number comes back.
 */
export interface DayNumberReplay {
  token: number;
  from: string | null;
  to: string | null;
  dir: DayDirection;
  variant: DayNumberVariant | null;
}

export interface DayNumberFace {
  /** A new React key for each number shown, so that it is remounted and its animation plays once. */
  key: number;
  num: string;
  /** The digits that the change starts from; null shows the number without motion. */
  from: string | null;
  dir: DayDirection;
  /** The animation to play; null for the one that is currently set. */
  variant: DayNumberVariant | null;
}

export interface HeroDayState {
  date: string;
  num: string;
  replayToken: number;
  face: DayNumberFace;
}

interface HeroDayInput {
  /** The day that the number belongs to, as YYYY-MM-DD. */
  date: string;
  num: string;
  replay: DayNumberReplay;
}

const still = (key: number, num: string): DayNumberFace => ({ key, num, from: null, dir: 1, variant: null });

export function initialHeroDay({ date, num, replay }: HeroDayInput): HeroDayState {
  return { date, num, replayToken: replay.token, face: still(0, num) };
}

function nextFace(state: HeroDayState, { date, num, replay }: HeroDayInput): DayNumberFace {
  const key = state.face.key + 1;
  if (replay.token === state.replayToken) {
    const { kind, dir } = dayChangeKind(state.date, date);
    return { key, num, from: kind === 'day' && state.num !== num ? state.num : null, dir, variant: null };
  }
  if (replay.to === null) return still(key, num);
  return { key, num: replay.to, from: replay.from, dir: replay.dir, variant: replay.variant };
}

export function nextHeroDay(state: HeroDayState, input: HeroDayInput): HeroDayState {
  return { date: input.date, num: input.num, replayToken: input.replay.token, face: nextFace(state, input) };
}

export interface DayDigit {
  char: string;
  moves: boolean;
  /** The digit's index among the moving ones, counted from the right. */
  order: number;
}

export interface DayNumberPlan {
  prev: DayDigit[];
  next: DayDigit[];
  /** How many digits change. */
  moved: number;
}

/** Compares the digits from the right: from "9" to "10", the 9 turns into the 0 and the 1 is new. */
export function planDayNumberChange(from: string, to: string): DayNumberPlan {
  const plan: DayNumberPlan = { prev: [], next: [], moved: 0 };
  for (let place = 1; place <= Math.max(from.length, to.length); place++) {
    const before: string | undefined = from[from.length - place];
    const after: string | undefined = to[to.length - place];
    const moves = before !== after;
    const order = moves ? plan.moved++ : 0;
    if (before !== undefined) plan.prev.unshift({ char: before, moves, order });
    if (after !== undefined) plan.next.unshift({ char: after, moves, order });
  }
  return plan;
}

export const restingDigits = (num: string): DayDigit[] => [...num].map((char) => ({ char, moves: false, order: 0 }));

/** The rendered width of each digit. */
export type DigitWidths = Readonly<Record<string, number>>;

/** The width of several digits together; null until all of them have been measured. */
function digitsWidth(digits: string, widths: DigitWidths | null): number | null {
  let sum = 0;
  for (const digit of digits) {
    const width = widths?.[digit];
    if (typeof width !== 'number') return null;
    sum += width;
  }
  return widths && sum;
}

/** When the number's width changes, the text after it slides. Returns the `translateX` from which it slides to 0. */
export function restShiftFor(from: string, to: string, widths: DigitWidths | null): number {
  const before = digitsWidth(from, widths);
  const after = digitsWidth(to, widths);
  return before === null || after === null ? 0 : before - after;
}

export type DigitRole = 'old' | 'new';
export type DigitMotion = { delay: number } & ({ spring: Spring } | { timing: typeof SHORT_FADE });

export function dayDigitMotion(variant: DigitVariant, role: DigitRole, order: number): DigitMotion {
  const delay = order * DAY_NUMBER_STAGGER_MS;
  if (variant === 'fade') return { delay: 0, timing: SHORT_FADE };
  if (variant !== 'tear') return { delay, spring: SPRING_BOUNCY };
  return role === 'old' ? { delay, spring: SPRING_GENTLE } : { delay: delay + TEAR_BEAT_MS, spring: SPRING_BOUNCY };
}

/** `progress` runs from 0 to 1 and may overshoot. At 1 an old digit is invisible, and a new one is at rest. */
export function dayDigitStyle(
  variant: DigitVariant,
  role: DigitRole,
  progress: number,
  dir: DayDirection,
  rowHeight: number,
) {
  'worklet';
  const leaves = role === 'old';
  if (variant === 'fade') return { opacity: leaves ? 1 - clamp01(progress) : clamp01(progress), transform: [] };
  if (variant === 'flip') {
    const perspective = { perspective: FLIP_PERSPECTIVE };
    const isFirstHalf = progress < 0.5;
    if (leaves) {
      const turn = -dir * 90 * clamp01(progress / 0.5);
      return { opacity: isFirstHalf ? 1 : 0, transform: [perspective, { rotateX: `${turn}deg` }] };
    }
    const turn = isFirstHalf ? 90 : 180 * (1 - progress);
    if (turn === 0) return { opacity: 1, transform: [{ rotateX: '0deg' }] };
    return { opacity: isFirstHalf ? 0 : 1, transform: [perspective, { rotateX: `${dir * turn}deg` }] };
  }
  if (variant === 'pop') {
    if (leaves) {
      const gone = clamp01(progress / POP_OUT_BY);
      return { opacity: 1 - gone, transform: [{ scale: 1 - POP_OUT_SHRINK * gone }] };
    }
    return {
      opacity: clamp01((progress - POP_IN_FADE_FROM) / POP_IN_FADE_SPAN),
      transform: [{ scale: 1 - (1 - POP_IN_FROM_SCALE) * (1 - progress) }],
    };
  }
  if (variant === 'tear') {
    if (leaves)
      return {
        opacity: 1 - clamp01((progress - TEAR_FADE_FROM) / TEAR_FADE_SPAN),
        transform: [
          { translateY: rowHeight * TEAR_FALL * progress * progress },
          { rotate: `${dir * TEAR_SWING_DEG * progress}deg` },
        ],
      };
    return {
      opacity: clamp01(progress / TEAR_IN_FADE_SPAN),
      transform: [{ scale: 1 - (1 - TEAR_IN_FROM_SCALE) * (1 - progress) }],
    };
  }
  if (leaves)
    return {
      opacity: 1 - clamp01((progress - ROLL_OUT_FADE_FROM) / ROLL_FADE_SPAN),
      transform: [{ translateY: -dir * rowHeight * progress }],
    };
  return {
    opacity: clamp01((progress - ROLL_IN_FADE_FROM) / ROLL_FADE_SPAN),
    transform: [{ translateY: dir * rowHeight * (1 - progress) }],
  };
}
