import { makeMutable } from 'react-native-reanimated';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { ALL_CLEAR_ID, ALL_CLEAR_KIND } from '../../daylist/allClear';
import type { DayRow } from '../../daylist/dayRow';
import { COMPLETED_TOGGLE_ID, COMPLETED_TOGGLE_KIND } from '../../daylist/hideCompleted';
import { provideDevice } from '../../platform/device';
import { provideStore } from '../../store/access';
import type { TolvoStore } from '../../store/state';
import { answerTouch } from '../../ui/drawingTurns';
import { CompletedExit, type ExitCell } from './completedExit';

const ROW = 60;
const HOLD = 484;
const FOLD = 334;

const row = (id: string, completed = false) => ({ id, completed, _kind: 'task' }) as DayRow;
const toggle = { id: COMPLETED_TOGGLE_ID, _kind: COMPLETED_TOGGLE_KIND, completed: false } as DayRow;
const allClear = { id: ALL_CLEAR_ID, _kind: ALL_CLEAR_KIND, completed: false } as DayRow;

let editing: string | null;
let rowsRef: { current: DayRow[] };
let holdRef: { current: unknown };
let home: string[];
let commits: string[][];
let exit: CompletedExit;
let cells: Record<string, ExitCell>;

const cell = (): ExitCell => ({ offsetY: makeMutable(0), exit: makeMutable(0), offset: 0, faded: 0 });
const show = (...rows: DayRow[]) => {
  rowsRef.current = rows;
  for (const { id } of rows) {
    cells[id] ??= cell();
    exit.attach(id, cells[id]);
  }
  return exit.rowsChanged();
};
const set = (id: string, completed: boolean) => {
  rowsRef.current = rowsRef.current.map((other) => (other.id === id ? row(id, completed) : other));
  exit.rowsChanged();
};
const leaving = () => [...exit.read().leavingIds].join(' ');
/** The cells that are away from their slots, or fade. */
const motions = () =>
  Object.entries(cells)
    .filter(([, { offset, faded }]) => offset || faded)
    .map(([id, { offset, faded }]) => `${id}${offset ? ` ${offset}` : ''}${faded ? ' gone' : ''}`);

beforeEach(() => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date', 'performance'] });
  vi.stubGlobal('requestAnimationFrame', (run: (time: number) => void) => setTimeout(() => run(performance.now()), 16));
  vi.stubGlobal('cancelAnimationFrame', clearTimeout);
  editing = null;
  const store = { getState: () => ({ nonPersistent: { currentlyEditingTaskId: editing } }) } as unknown as TolvoStore;
  provideStore(store, store);
  provideDevice({ lifecycle: { current: () => 'active', onChange: () => ({ remove() {} }) } } as never);
  rowsRef = { current: [] };
  holdRef = { current: null };
  commits = [];
  cells = {};
  const homeRef = {
    current: { order: () => home, commit: (_ids: readonly string[], ids: readonly string[]) => commits.push([...ids]) },
  };
  exit = new CompletedExit({ rowsRef, rowHeight: ROW, holdRef, homeRef });
});
afterEach(() => {
  exit.close();
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

test('rows completed one after the other keep their places until the last strike is drawn, and leave together', () => {
  show(row('a'), row('b'), row('c'));
  exit.begin('a');
  set('a', true);
  vi.advanceTimersByTime(100);
  exit.begin('b');
  set('b', true);
  expect(leaving()).toBe('a b');

  vi.advanceTimersByTime(HOLD - 1);
  expect(motions()).toEqual([]);
  vi.advanceTimersByTime(1);
  expect(motions()).toEqual(['a gone', 'b -60 gone', 'c -120']);
  vi.advanceTimersByTime(FOLD - 1);
  expect(leaving()).toBe('a b');
  vi.advanceTimersByTime(1);
  expect(leaving()).toBe('');

  // The row below has its new slot now, and loses its offset in the same frame.
  rowsRef.current = [row('c')];
  exit.settle('c');
  expect([cells.c.offset, cells.c.offsetY.get()]).toEqual([0, 0]);
});

test.each([
  { what: 'while it waits for its strike', after: HOLD - 1 },
  { what: 'while it folds', after: HOLD + 100 },
])('a row reopened $what stays where it is', ({ after }) => {
  show(row('a'), row('b'));
  exit.begin('a');
  set('a', true);
  vi.advanceTimersByTime(after);
  expect(exit.cancel('a')).toBe(true);
  set('a', false);
  vi.advanceTimersByTime(HOLD + FOLD);
  expect([motions(), leaving(), exit.cancel('a')]).toEqual([[], '', false]);
});

test('a row that is taken back keeps the others waiting as well', () => {
  show(row('a'), row('b'), row('c'));
  for (const id of ['a', 'b']) {
    exit.begin(id);
    set(id, true);
  }
  vi.advanceTimersByTime(HOLD - 1);
  exit.cancel('b');
  set('b', false);
  vi.advanceTimersByTime(HOLD - 1);
  expect(motions()).toEqual([]);
  vi.advanceTimersByTime(1);
  expect(motions()).toEqual(['a gone', 'b -60', 'c -60']);
});

test.each([
  { what: 'an edit', start: () => (editing = 'b'), end: () => (editing = null) },
  { what: 'a removal', start: () => (holdRef.current = {}), end: () => (holdRef.current = null) },
])('nothing folds under $what', ({ start, end }) => {
  show(row('a'), row('b'));
  exit.begin('a');
  set('a', true);
  start();
  vi.advanceTimersByTime(HOLD * 3);
  expect([motions(), leaving()]).toEqual([[], 'a']);
  end();
  vi.advanceTimersByTime(HOLD);
  expect(motions()).toEqual(['a gone', 'b -60']);
});

test('the page hears of a touched row when it draws what the touch has changed, and of nothing before', () => {
  show(row('a'), row('b'));
  exit.begin('a');
  set('a', true);
  answerTouch(() => exit.cancel('a'));
  exit.begin('b');
  expect(leaving()).toBe('a');
  vi.advanceTimersByTime(50);
  expect(leaving()).toBe('b');
});

test('a row that is deleted while it waits is forgotten without a motion', () => {
  show(row('a'), row('b'));
  exit.begin('a');
  show(row('b'));
  vi.advanceTimersByTime(HOLD);
  expect([motions(), leaving()]).toEqual([[], '']);
});

test('a completed row goes home past the others, and shows there', () => {
  show(row('a'), row('b'), toggle, row('z', true));
  home = ['b', 'a', 'z'];
  exit.goHome('a', true);
  set('a', true);
  vi.advanceTimersByTime(HOLD);
  expect(motions()).toEqual(['a gone', 'b -60', `${COMPLETED_TOGGLE_ID} -60`]);

  vi.advanceTimersByTime(FOLD);
  expect(commits).toEqual([['b', COMPLETED_TOGGLE_ID, 'a', 'z']]);
  expect(exit.entering('a')).toBe(true);
  show(row('b'), toggle, row('a', true), row('z', true));
  for (const id of Object.keys(cells)) exit.settle(id);
  vi.advanceTimersByTime(20);
  expect([motions(), exit.entering('a')]).toEqual([[], false]);
});

test('a row that is at home already ends its way without a motion', () => {
  show(row('a'), row('b'), toggle);
  home = ['a', 'b'];
  exit.goHome('b', true);
  set('b', true);
  rowsRef.current = [row('a'), toggle, row('b', true)];
  vi.advanceTimersByTime(HOLD);
  expect([motions(), leaving(), commits]).toEqual([[], '', []]);
});

test.each([
  { what: 'open rows stay', rows: [row('a'), toggle, row('y', true), row('z', true)], count: 2 },
  { what: 'nothing stays', rows: [toggle, row('y', true), row('z', true), allClear], count: 4 },
  { what: 'there is none', rows: [row('a'), toggle], count: 0 },
])('the closing section folds where it stands: $what', ({ rows, count }) => {
  show(...rows);
  exit.collapse();
  expect(exit.read().completedCollapsing).toBe(true);
  expect(exit.rowsChanged()).toBe(count);
  expect(motions()).toEqual(rows.slice(rows.length - count).map(({ id }) => `${id} gone`));
  expect(exit.read().completedCollapsing).toBe(count > 0);
  vi.advanceTimersByTime(FOLD);
  expect(exit.read().completedCollapsing).toBe(false);
});

test('only the opened rows fade in, and what stands below them slides down once', () => {
  show(row('a'), toggle, allClear);
  exit.expand();
  exit.flush();
  expect(['a', 'z', COMPLETED_TOGGLE_ID].map((id) => exit.entering(id))).toEqual([false, true, false]);
  show(row('a'), toggle, row('z', true), allClear);
  expect(cells.z.exit.get()).toBe(1);
  exit.settle(ALL_CLEAR_ID);
  expect(cells[ALL_CLEAR_ID].offsetY.get()).toBe(-ROW);
  vi.advanceTimersByTime(301);
  expect(exit.entering('y')).toBe(false);
});

test('another filter drops all exits; rows on their way home are not put there', () => {
  show(row('a'), row('b'), row('c', true));
  home = ['b', 'a', 'c'];
  exit.goHome('a', true);
  set('a', true);
  exit.begin('b');
  set('b', true);
  vi.advanceTimersByTime(HOLD);
  exit.flush();
  vi.advanceTimersByTime(FOLD);
  expect([motions(), leaving(), commits]).toEqual([[], '', []]);
});

test('a cell that comes to show another row has nothing left of the one before', () => {
  show(row('a'), row('b'));
  exit.begin('a');
  set('a', true);
  vi.advanceTimersByTime(HOLD);
  const used = cells.a;
  const detach = exit.attach('a', used);
  exit.attach('c', used);
  detach();
  expect([used.offset, used.faded, used.exit.get()]).toEqual([0, 0, 0]);
  expect(exit.visualState().folding.has('a')).toBe(true);
});
