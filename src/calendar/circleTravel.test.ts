import { expect, test, vi } from 'vitest';

function metrics(width: number) {
  const column = (width - 10) / 7;
  return {
    WINDOW_WIDTH: width,
    CALENDAR_PADDING: 5,
    DAY_SIZE: 32,
    DAY_ITEM_WIDTH: column,
    DAY_PADDING: (column - 32) / 2,
    WEEK_VERTICAL_MARGIN: 4,
    ROW_HEIGHT_CAL: 40,
    SELECTION_CIRCLE_DROP: 0,
  };
}
vi.mock('../ui/uiConstants', () => metrics(360));

import { circleX, monthTravels, weekTravel } from './circleTravel';

const TODAY = new Date(2026, 11, 20);
const MONDAY = 1;
const PARKED_RIGHT = 379;
const PARKED_LEFT = -35;

test.each([
  { on: 'today, a Sunday', page: 0, day: 0, rows: [PARKED_RIGHT, PARKED_RIGHT, 314, PARKED_LEFT, PARKED_LEFT] },
  { on: 'the Monday after', page: 0, day: 1, rows: [PARKED_RIGHT, PARKED_RIGHT, PARKED_RIGHT, 14, PARKED_LEFT] },
  { on: 'the way between them', page: 0, day: 0.5, rows: [PARKED_RIGHT, PARKED_RIGHT, 346.5, -10.5, PARKED_LEFT] },
  { on: "January's page", page: 1, day: 8, rows: [14, PARKED_LEFT] },
  { on: "November's page", page: -1, day: -49, rows: [314, PARKED_LEFT, PARKED_LEFT] },
])('the circles of a month on $on', ({ page, day, rows }) => {
  const travels = monthTravels(TODAY, page, MONDAY);
  expect(rows.map((_, row) => circleX(-360 * day, travels[row]))).toEqual(rows);
});

test('a week has one circle, which comes and goes on a straight line', () => {
  const travel = weekTravel(-6);
  expect([0, 1, 20].map((day) => circleX(-360 * day, travel))).toEqual([314, 364, 664]);
});

test('on the narrowest phones, too, a circle waits out of sight', async () => {
  vi.resetModules();
  vi.doMock('../ui/uiConstants', () => metrics(320));
  const narrow = await import('./circleTravel');
  const lastRow = narrow.monthTravels(TODAY, 0, MONDAY)[5];
  expect(narrow.circleX(0, lastRow)).toBe(-32);
});
