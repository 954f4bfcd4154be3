import { expect, test, vi } from 'vitest';

vi.mock('../ui/uiConstants', () => ({
  CALENDAR_PADDING: 5,
  DAY_ITEM_WIDTH: 50,
  DAY_PADDING: 9,
  DAY_SIZE: 32,
  ROW_HEIGHT_CAL: 40,
  SELECTION_CIRCLE_DROP: 0,
  WEEK_VERTICAL_MARGIN: 4,
}));

import { calendarHoleCell, calendarHoleCentre, calendarHoleShown } from './calendarHole';

const shown = { todayDate: '2026-12-20', pageIndex: 0, firstDayOfTheWeek: 1 };

test.each([
  { day: '2026-12-20', cell: { column: 6, week: 0, monthRow: 2 } },
  { day: '2026-12-24', cell: { column: 3, week: 1, monthRow: 3 } },
  { day: '2026-12-13', cell: { column: 6, week: -1, monthRow: 1 } },
  { day: '2027-02-01', cell: { column: 0, week: 7, monthRow: -1 } },
  { day: 'someday', cell: null },
])('the cell of $day', ({ day, cell }) => {
  expect(calendarHoleCell(day, shown)).toEqual(cell);
});

test('the hole follows the folding grid and the paging week strip', () => {
  const cell = { column: 3, week: 1, monthRow: 3 };
  const at = (collapse: number, weekTranslate = 0) => calendarHoleCentre(cell, collapse, 3, weekTranslate, 360);

  expect([0, 0.5, 0.99].map((collapse) => at(collapse)?.y)).toEqual([140, 80, expect.closeTo(21.2)]);
  expect(at(1)).toBeNull();
  expect(at(1, -360)).toEqual({ x: 180, y: 20 });
  expect(at(1, -260)).toEqual({ x: 280, y: 20 });
  expect(calendarHoleCentre({ ...cell, monthRow: -1 }, 0, 3, 0, 360)).toBeNull();
});

test('an announced cell counts only for its own row', () => {
  const [ahead, stored] = [0, 1].map((column) => ({ column, week: 0, monthRow: 0 }));
  expect(calendarHoleShown({ id: 'a', cell: ahead }, 'a', stored)).toBe(ahead);
  expect(calendarHoleShown({ id: 'a', cell: ahead }, 'b', stored)).toBe(stored);
});
