import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { nodeDevice } from '../../tests/nodeDevice';
import { provideDevice } from '../platform/device';
import type { LifecycleState } from '../platform/system';
import { drawLater } from './drawingTurns';

const FRAME_MS = 16;
/** How long each turn takes: the frame that shows the touch, and the beginning of the next one. */
const TURN_MS = 2 * FRAME_MS + 1;

let tell: (state: LifecycleState) => void;
let done: string[];

beforeEach(() => {
  vi.useFakeTimers();
  vi.stubGlobal('requestAnimationFrame', (run: () => void) => setTimeout(run, FRAME_MS));
  done = [];
  const listeners = new Set<(state: LifecycleState) => void>();
  let current: LifecycleState = 'active';
  tell = (state) => {
    current = state;
    for (const listener of [...listeners]) listener(state);
  };
  const onChange = (listener: (state: LifecycleState) => void) => {
    listeners.add(listener);
    return { remove: () => listeners.delete(listener) };
  };
  provideDevice({ ...nodeDevice(), lifecycle: { current: () => current, onChange } } as never);
});

afterEach(() => {
  vi.runAllTimers();
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

const draws = (what: string) => () => void done.push(what);

/** What is drawn in each of the next turns. */
function nextTurns(count: number): string[][] {
  return Array.from({ length: count }, () => {
    done = [];
    vi.advanceTimersByTime(TURN_MS);
    return done;
  });
}

test('the page is drawn first, then its list, and last what stands around, each part in a frame of its own', () => {
  drawLater('around', draws('bar'));
  drawLater('around', draws('neighbour'));
  drawLater('list', draws('list'));
  drawLater('page', () => {
    done.push('page');
    drawLater('page', draws('page again'));
    drawLater('list', draws('list again'));
  });
  expect(done).toEqual([]);
  expect(nextTurns(5)).toEqual([['page', 'page again'], ['list', 'list again'], ['bar'], ['neighbour'], []]);
  drawLater('page', draws('the next touch'));
  expect(nextTurns(1)).toEqual([['the next touch']]);
});

test('a drawing that fails holds up none', () => {
  drawLater('page', () => {
    throw new Error('broken');
  });
  drawLater('page', draws('page'));
  expect(() => vi.advanceTimersByTime(TURN_MS)).toThrow('broken');
  expect(nextTurns(1)).toEqual([['page']]);
});

test('an app that leaves the screen is drawn whole, and at once while nobody looks', () => {
  drawLater('around', draws('bar'));
  drawLater('page', draws('page'));
  tell('background');
  expect(done).toEqual(['page', 'bar']);
  drawLater('page', draws('unseen'));
  expect(done).toHaveLength(3);
  tell('active');
  vi.runAllTimers();
  expect(done).toHaveLength(3);
});
