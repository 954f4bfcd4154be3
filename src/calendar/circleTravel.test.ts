import { expect, test, vi } from 'vitest';

vi.mock('../ui/metrics', () => ({ WINDOW_WIDTH: 360, CALENDAR_PADDING: 5, DAY_ITEM_WIDTH: 50, DAY_PADDING: 9 }));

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
