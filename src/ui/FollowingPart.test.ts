import { configureStore } from '@reduxjs/toolkit';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { nodeDevice } from '../../tests/nodeDevice';
import { provideDevice } from '../platform/device';
import type { TolvoStore } from '../store/state';
import { afterLook } from './afterLook';
import { followingStore } from './FollowingPart';

interface Told {
  part: string;
  tasks: number;
}

let store: TolvoStore;
let told: Told[];

/** Plans and session as two numbers, which actions raise. */
beforeEach(() => {
  vi.useFakeTimers();
  vi.stubGlobal('requestAnimationFrame', (run: () => void) => setTimeout(run, 16));
  const lifecycle = { current: () => 'active', onChange: () => ({ remove() {} }) };
  provideDevice({ ...nodeDevice(), lifecycle } as never);
  const count = (type: string) => ({
    [type]: (state = 0, action: { type: string }) => state + +(action.type === type),
  });
  store = configureStore({ reducer: { ...count('tasks'), ...count('nonPersistent') } as never }) as never;
  told = [];
});

afterEach(() => {
  vi.runAllTimers();
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

const tasksOf = (view: TolvoStore) => view.getState().tasks as unknown as number;

function addPart(part: string, follows: boolean): TolvoStore {
  const view = followingStore(store, () => follows);
  view.subscribe(() => told.push({ part, tasks: tasksOf(view) }));
  return view;
}

const parts = () => told.map(({ part }) => part);

test('the page in view hears of a plan first, each other part later and of the newest', () => {
  addPart('bar', true);
  addPart('neighbour', true);
  addPart('page', false);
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
  const bar = addPart('bar', true);
  store.dispatch({ type: 'tasks' });
  expect(tasksOf(bar)).toBe(0);
  store.dispatch({ type: 'nonPersistent' });
  expect(tasksOf(bar)).toBe(1);
  vi.runAllTimers();
  expect(parts()).toEqual(['bar']);
});

test('the page draws its answer to a touch after the row has shown it', () => {
  const page = addPart('page', false);
  let during = -1;
  afterLook(() => {
    store.dispatch({ type: 'tasks' });
    during = tasksOf(page);
  });
  vi.advanceTimersByTime(40);
  expect({ during, told }).toEqual({ during: 0, told: [] });
  vi.runAllTimers();
  expect(told).toEqual([{ part: 'page', tasks: 1 }]);
});

test('a part that has gone hears nothing, and one that comes back is up to date', () => {
  const view = followingStore(store, () => true);
  const leave = view.subscribe(() => told.push({ part: 'gone', tasks: 0 }));
  store.dispatch({ type: 'tasks' });
  leave();
  expect(tasksOf(view)).toBe(1);
  vi.runAllTimers();
  expect(told).toEqual([]);
});
