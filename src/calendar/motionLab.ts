import { useSyncExternalStore } from 'react';
import {
  DAY_NUMBER_VARIANTS,
  type DayDirection,
  type DayNumberReplay,
  type DayNumberVariant,
  DEFAULT_DAY_NUMBER_VARIANT,
} from './dayNumberChange';
import { DEFAULT_YEAR_FLAIR, DEFAULT_YEAR_VARIANT, YEAR_FLAIRS, YEAR_VARIANTS, type YearFlair } from './yearGeometry';

// Which animation variants the header and the year view use. The app itself never changes the defaults. The exports
// marked `@offered` can choose and replay other variants, for a developer who wants to compare them.

const chosen = {
  isLabVisible: false,
  dayNumberVariant: DEFAULT_DAY_NUMBER_VARIANT,
  yearVariant: DEFAULT_YEAR_VARIANT,
  yearFlair: DEFAULT_YEAR_FLAIR,
  replay: { token: 0, from: null, to: null, dir: 1, variant: null } as DayNumberReplay,
};
type Chosen = typeof chosen;

const listeners = new Set<() => void>();

function subscribe(listener: () => void): () => void {
  listeners.add(listener);
  return () => void listeners.delete(listener);
}

function choose<Name extends keyof Chosen>(name: Name, value: Chosen[Name]): void {
  if (chosen[name] === value) return;
  chosen[name] = value;
  for (const listener of [...listeners]) listener();
}

const useChosen = <Name extends keyof Chosen>(name: Name): Chosen[Name] =>
  useSyncExternalStore(subscribe, () => chosen[name]);

/** The member of `known` with this name, if there is one. */
const memberOf = <Member extends string>(known: readonly Member[], name: string) =>
  known.find((member) => member === name);

/** @offered */
export const isLabVisible = () => chosen.isLabVisible;
/** @offered */
export const setLabVisible = (visible: boolean) => choose('isLabVisible', !!visible);
/** @offered */
export const useLabVisible = () => useChosen('isLabVisible');

export const getDayNumberVariant = () => chosen.dayNumberVariant;
/** @offered */
export const setDayNumberVariant = (name: string) =>
  choose('dayNumberVariant', memberOf(DAY_NUMBER_VARIANTS, name) ?? chosen.dayNumberVariant);
/** @offered */
export const useDayNumberVariant = () => useChosen('dayNumberVariant');

/** @offered */
export const getYearVariant = () => chosen.yearVariant;
/** @offered */
export const setYearVariant = (name: string) =>
  choose('yearVariant', memberOf(YEAR_VARIANTS, name) ?? chosen.yearVariant);
export const useYearVariant = () => useChosen('yearVariant');

/** @offered */
export const getYearFlair = (): YearFlair => chosen.yearFlair;
/** @offered */
export function toggleYearFlair(name: string): void {
  const flair = memberOf(YEAR_FLAIRS, name);
  if (flair) choose('yearFlair', { ...chosen.yearFlair, [flair]: !chosen.yearFlair[flair] });
}
export const useYearFlair = () => useChosen('yearFlair');

interface PlayedChange {
  from?: string | number | null;
  to?: string | number | null;
  variant?: DayNumberVariant | null;
  dir?: DayDirection;
}

const digits = (value: string | number | null | undefined) => (value == null ? null : String(value));

/** @offered Animates today's number from `from` to `to`, which stays until `restDayNumber` or the next day. */
export function playDayNumber({ from, to, variant = null, dir = 1 }: PlayedChange): void {
  choose('replay', { token: chosen.replay.token + 1, from: digits(from), to: digits(to), dir, variant });
}

/** @offered */
export function restDayNumber(): void {
  if (chosen.replay.to !== null) playDayNumber({});
}

export const useDayNumberReplay = () => useChosen('replay');

/** @offered Names of example changes of today's number. `dayNumberCase` returns the two numbers of each. */
export const DAY_NUMBER_CASES = ['today', 'tolvo', 'grow'] as const;

/** @offered */
export function dayNumberCase(name: (typeof DAY_NUMBER_CASES)[number], today: string): { from: string; to: string } {
  if (name === 'tolvo') return { from: '19', to: '20' };
  if (name === 'grow') return { from: '9', to: '10' };
  const day = Number(today.slice(8, 10)) || 1;
  return day > 1 ? { from: String(day - 1), to: String(day) } : { from: '1', to: '2' };
}
