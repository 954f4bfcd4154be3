import { configureStore } from '@reduxjs/toolkit';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { nodeDevice } from '../../tests/nodeDevice';
import { provideDevice } from '../platform/device';
import type { TolvoStore } from '../store/state';
import { answerTouch } from './drawingTurns';
import { followingStore, type PartPlace } from './FollowingPart';

interface Told {
  part: string;
  tasks: number;
}

let store: TolvoStore;
let told: Told[];

/** The store's slices are plain counters here: an action raises the one of its name. */
beforeEach(() => {
  vi.useFakeTimers();
  vi.stubGlobal('requestAnimationFrame', (run: () => void) => setTimeout(run, 16));
  const lifecycle = { current: () => 'active', onChange: () => ({ remove() {} }) };
  provideDevice({ ...nodeDevice(), lifecycle } as never);
  const count = (type: string) => ({
    [type]: (state = 0, action: { type: string }) => state + +(action.type === type),
  });
  store = configureStore({
    reducer: { ...count('tasks'), ...count('nonPersistent'), ...count('app') } as never,
  }) as never;
  told = [];
});

afterEach(() => {
  vi.runAllTimers();
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

const tasksOf = (view: TolvoStore) => view.getState().tasks as unknown as number;

function addPart(part: string, place: PartPlace) {
  const following = followingStore(store, () => place);
  const view = following.store;
  view.subscribe(() => told.push({ part, tasks: tasksOf(view) }));
  return { ...following, view };
}

const parts = () => told.map(({ part }) => part);

test('the page in view hears of a plan first, each other part later and of the newest', () => {
  addPart('bar', 'around');
  addPart('neighbour', 'beside');
  addPart('page', 'inView');
  store.dispatch({ type: 'tasks' });
  store.dispatch({ type: 'tasks' });
  expect(parts()).toEqual(['page', 'page']);
  vi.advanceTimersByTime(40);
  expect(parts()).toEqual(['page', 'page', 'bar']);
  vi.runAllTimers();
  expect(parts()).toEqual(['page', 'page', 'bar', 'neighbour']);
  expect(told.at(-1)).toEqual({ part: 'neighbour', tasks: 2 });
});

test('what a part shows stays one state until its turn, and the user himself is answered at once', () => {
  const { view: bar } = addPart('bar', 'around');
  store.dispatch({ type: 'tasks' });
  expect(tasksOf(bar)).toBe(0);
  store.dispatch({ type: 'nonPersistent' });
  expect(tasksOf(bar)).toBe(1);
  vi.runAllTimers();
  expect(parts()).toEqual(['bar']);
});

test('a page beside the one in view hears of a session later, of another day at once, and is up to date when it comes into view', () => {
  const { view: neighbour, catchUp } = addPart('neighbour', 'beside');
  store.dispatch({ type: 'nonPersistent' });
  expect(parts()).toEqual([]);
  store.dispatch({ type: 'app' });
  expect(parts()).toEqual(['neighbour']);
  store.dispatch({ type: 'tasks' });
  catchUp();
  expect(tasksOf(neighbour)).toBe(1);
  vi.runAllTimers();
  expect(parts()).toEqual(['neighbour', 'neighbour']);
});

test('the page draws its answer to a touch after the row has shown it', () => {
  const { view: page } = addPart('page', 'inView');
  let during = -1;
  answerTouch(() => {
    store.dispatch({ type: 'tasks' });
    during = tasksOf(page);
  });
  expect({ during, told }).toEqual({ during: 0, told: [] });
  vi.runAllTimers();
  expect(told).toEqual([{ part: 'page', tasks: 1 }]);
});

test('what the parts stand on hears of a touch after the page, and of all else at once', () => {
  addPart('screen', 'beneath');
  addPart('page', 'inView');
  answerTouch(() => store.dispatch({ type: 'tasks' }));
  expect(parts()).toEqual([]);
  vi.runAllTimers();
  expect(parts()).toEqual(['page', 'screen']);
  store.dispatch({ type: 'tasks' });
  expect(parts()).toEqual(['page', 'screen', 'screen', 'page']);
});

test('an action that changes nothing has nothing drawn', () => {
  addPart('bar', 'around');
  addPart('page', 'inView');
  store.dispatch({ type: 'none' });
  vi.runAllTimers();
  expect(parts()).toEqual([]);
});

test('a part that has gone hears nothing, and one that comes back is up to date', () => {
  const { store: view } = followingStore(store, () => 'around');
  const leave = view.subscribe(() => told.push({ part: 'gone', tasks: 0 }));
  store.dispatch({ type: 'tasks' });
  leave();
  expect(tasksOf(view)).toBe(1);
  vi.runAllTimers();
  expect(told).toEqual([]);
});
