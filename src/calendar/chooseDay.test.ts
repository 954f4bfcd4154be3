import { combineReducers, configureStore } from '@reduxjs/toolkit';
import { beforeEach, expect, test, vi } from 'vitest';

vi.mock('../ui/haptics', () => ({ hapticImpact: vi.fn() }));
vi.mock('../telemetry/telemetry', () => ({ telemetry: { count: vi.fn() } }));

import { provideStore } from '../store/access';
import app, { setSelectedDate } from '../store/appDaySlice';
import nonPersistent, { setActiveFilter } from '../store/sessionSlice';
import type { TolvoStore } from '../store/state';
import { telemetry } from '../telemetry/telemetry';
import { chooseDay } from './chooseDay';

const SELECTED = '2026-12-20';
const DECEMBER = 2026 * 12 + 11;

function openCalendar(session: object = {}) {
  const reducer = combineReducers({ app, nonPersistent });
  const fresh = reducer(undefined, setSelectedDate(SELECTED));
  const preloadedState = { ...fresh, nonPersistent: { ...fresh.nonPersistent, ...session } };
  const store = configureStore({ reducer, preloadedState }) as unknown as TolvoStore;
  provideStore(store, store);

  let pops = 0;
  const pager = { incrementPage: vi.fn(async () => {}), decrementPage: vi.fn(async () => {}) };
  const onCalendarPickDate = vi.fn();
  const tap = (dayString: string) =>
    chooseDay({
      dayString,
      currentMonth: DECEMBER,
      infinitePagerRef: { current: pager },
      selectionEpoch: { get: () => pops, set: (next: number) => (pops = next) } as never,
      onCalendarPickDate,
    });
  return { store, pager, onCalendarPickDate, tap, pops: () => pops, selected: () => store.getState().app.selectedDate };
}

beforeEach(() => vi.clearAllMocks());

test('a day of the next month is selected and turns the page', () => {
  const { tap, pager, selected, pops } = openCalendar();
  tap('2027-01-01');

  expect(selected()).toBe('2027-01-01');
  expect([pager.incrementPage, pager.decrementPage].map((turn) => turn.mock.calls.length)).toEqual([1, 0]);
  expect(pops()).toBe(1);
  expect(telemetry.count).toHaveBeenCalledExactlyOnceWith('gesture.day.calendar_tap');
});

test.each([
  { session: 'a draft', state: { composerMenuVisible: true } },
  { session: 'an edit', state: { currentlyEditingTaskId: 't1' } },
])('during $session a tap does nothing', ({ state }) => {
  const { tap, selected, pops } = openCalendar(state);
  tap('2026-12-24');
  expect([selected(), pops()]).toEqual([SELECTED, 0]);
});

test('in pick mode the day goes to the item', () => {
  const { tap, selected, onCalendarPickDate } = openCalendar({ composerMenuVisible: true, calendarPickMode: true });
  tap('2026-12-24');
  expect(onCalendarPickDate).toHaveBeenCalledExactlyOnceWith('2026-12-24');
  expect(selected()).toBe(SELECTED);
});

test('a second tap on the selected day shows all lists again', () => {
  const { tap, store } = openCalendar();
  store.dispatch(setActiveFilter('work'));
  tap(SELECTED);
  expect(store.getState().nonPersistent.activeFilterId).toBeNull();
  expect(telemetry.count).toHaveBeenCalledExactlyOnceWith('gesture.list.day_retap');
});
