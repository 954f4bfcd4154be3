import { expect, test } from 'vitest';
import {
  columnOf,
  dayDots,
  demoDotColor,
  flightX,
  initialWeek,
  pageRows,
  passDay,
  sortFlight,
  sortPile,
  tick,
} from './daysDemoModel';

test.each([
  { today: 'Wednesday', weekday: 3, first: 1, column: 2 },
  { today: 'Sunday', weekday: 0, first: 1, column: 6 },
  { today: 'Monday', weekday: 1, first: 1, column: 0 },
  { today: 'Saturday', weekday: 6, first: 0, column: 6 },
])('$today stands in column $column', ({ weekday, first, column }) => {
  expect(columnOf(initialWeek(weekday, first), 0)).toBe(column);
});

test('the week as the story goes', () => {
  const dotsOf = (week: ReturnType<typeof initialWeek>) =>
    [0, 1, 2, 4].map((day) =>
      dayDots(week, day)
        .map(({ list, done }) => `${list}${done ? 'x' : ''}`)
        .join(' '),
    );
  const pile = initialWeek(3, 1);
  expect(pageRows(pile, 0)).toHaveLength(4);
  expect(dotsOf(pile)).toEqual(['', '', '', '']);

  const ticked = tick(sortPile(pile), 'parcel');
  expect(dotsOf(ticked)).toEqual(['0', '1', '0', '1']);
  expect(tick(ticked, 'parcel')).toBe(ticked);

  const first = passDay(ticked);
  expect(first.carried).toEqual([]);
  expect(dotsOf(first.state)).toEqual(['0x', '1', '0', '1']);

  const second = passDay(first.state);
  expect(second.carried).toEqual(['gift']);
  expect(dotsOf(second.state)).toEqual(['0x', '', '0 1', '1']);
  expect(pageRows(second.state, 2).map(({ id }) => id)).toEqual(['gift', 'rent']);
});

test('a row shrinks into its day, or fades where it lies', () => {
  expect(sortFlight(0.65, false).opacity).toBeCloseTo(0.8);
  expect(sortFlight(2, false)).toMatchObject({ travel: 1, opacity: 0 });
  expect(sortFlight(0.5, true)).toEqual({ travel: 0, scale: 1, opacity: 0.5 });
  expect([3, 9].map((column) => flightX(column, 280))).toEqual([140, 300]);
});

test('the dots can be seen on a white panel', () => {
  expect([0, 1].map((list) => demoDotColor(list, '#ffffff'))).toEqual(['#6f90db', '#e8705e']);
});
