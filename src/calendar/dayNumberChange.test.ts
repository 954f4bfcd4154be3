import { expect, test } from 'vitest';
import {
  DAY_NUMBER_VARIANTS,
  type DayNumberReplay,
  dayChangeCardHoldMs,
  dayChangeKind,
  dayDigitStyle,
  initialHeroDay,
  nextHeroDay,
  planDayNumberChange,
  restShiftFor,
} from './dayNumberChange';

const quiet: DayNumberReplay = { token: 0, from: null, to: null, dir: 1, variant: null };

test.each([
  ['2026-12-31', '2027-01-01', 'month', 1],
  ['2026-03-10', '2026-03-09', 'day', -1],
  ['2026-03-10', '2026-03-10', 'none', 1],
  ['', '2026-03-10', 'none', 1],
])('from %s to %s the change is: %s', (previous, next, kind, dir) => {
  expect(dayChangeKind(previous, next)).toEqual({ kind, dir });
});

test.each([
  { from: '19', to: '20', prev: '1:1 9:0', next: '2:1 0:0' },
  { from: '20', to: '21', prev: '2 0:0', next: '2 1:0' },
  { from: '9', to: '10', prev: '9:0', next: '1:1 0:0' },
  { from: '10', to: '9', prev: '1:1 0:0', next: '9:0' },
])('from $from to $to the digits move from the right', ({ from, to, prev, next }) => {
  const plan = planDayNumberChange(from, to);
  const written = (digits: typeof plan.prev) =>
    digits.map(({ char, moves, order }) => (moves ? `${char}:${order}` : char)).join(' ');
  expect([written(plan.prev), written(plan.next)]).toEqual([prev, next]);
});

test('only another day of the same month is played', () => {
  const first = initialHeroDay({ date: '2026-12-30', num: '30', replay: quiet });
  const second = nextHeroDay(first, { date: '2026-12-31', num: '31', replay: quiet });
  expect(second.face).toMatchObject({ key: 1, from: '30', dir: 1 });
  const third = nextHeroDay(second, { date: '2027-01-01', num: '1', replay: quiet });
  expect(third.face).toMatchObject({ key: 2, num: '1', from: null });
});

test('a played change stays until it is taken back or the next day begins from the real number', () => {
  const date = '2026-12-05';
  const real = initialHeroDay({ date, num: '5', replay: quiet });
  const replay = { ...quiet, token: 1, from: '19', to: '20' };
  const played = nextHeroDay(real, { date, num: '5', replay });
  expect(played.face).toMatchObject({ num: '20', from: '19' });
  expect(nextHeroDay(played, { date: '2026-12-06', num: '6', replay }).face).toMatchObject({ num: '6', from: '5' });
  const rested = nextHeroDay(played, { date, num: '5', replay: { ...quiet, token: 2 } });
  expect(rested.face).toMatchObject({ num: '5', from: null });
});

test.each([...DAY_NUMBER_VARIANTS, 'fade' as const])('%s: the old digit ends clear, the new one plain', (variant) => {
  for (const dir of [1, -1] as const) {
    expect(dayDigitStyle(variant, 'old', 1, dir, 36).opacity).toBe(0);
    const { opacity, transform } = dayDigitStyle(variant, 'new', 1, dir, 36);
    expect(opacity).toBe(1);
    expect(transform.flatMap(Object.values).map((value) => Math.abs(Number.parseFloat(value)))).toEqual(
      transform.map((step) => ('scale' in step ? 1 : 0)),
    );
  }
});

test('the rest of the text starts where it stood', () => {
  const widths = { 1: 10, 2: 16, 9: 17, 0: 18 };
  expect(restShiftFor('19', '20', widths)).toBe(-7);
  expect(restShiftFor('19', '23', widths)).toBe(0);
  expect(restShiftFor('19', '20', null)).toBe(0);
});

test('the daily card follows the landed number', () => {
  expect([dayChangeCardHoldMs(false), dayChangeCardHoldMs(true)]).toEqual([713, 270]);
});
