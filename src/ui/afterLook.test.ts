import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { nodeDevice } from '../../tests/nodeDevice';
import { provideDevice } from '../platform/device';
import type { LifecycleState } from '../platform/system';
import { afterAnswers, afterLook, drawAfterAnswer, drawListAfterAnswer, finishAnswers } from './afterLook';

const FRAME_MS = 16;
/** An answer lets the frame that follows the touch pass, and the next one begin. */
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

test('each answer has a frame of its own, and a failed one holds up none', () => {
  afterLook(() => {
    done.push('first');
    throw new Error('broken');
  });
  afterLook(() => done.push('second'));
  expect(done).toEqual([]);
  expect(() => vi.advanceTimersByTime(TURN_MS)).toThrow('broken');
  expect(done).toEqual(['first']);
  vi.advanceTimersByTime(TURN_MS);
  expect(done).toEqual(['first', 'second']);
  afterLook(() => done.push('third'));
  vi.advanceTimersByTime(TURN_MS);
  expect(done).toEqual(['first', 'second', 'third']);
});

test('the page draws what an answer has changed, then its list, then comes the next answer, and last what stands around', () => {
  afterAnswers(() => done.push('bar'));
  afterAnswers(() => done.push('neighbour'));
  for (const name of ['first', 'second'])
    afterLook(() => {
      done.push(name);
      drawAfterAnswer(() => done.push(`${name} drawn`));
      drawAfterAnswer(() => done.push('with it'));
      drawListAfterAnswer(() => done.push(`${name} in the list`));
    });
  const turns: string[][] = [];
  for (let turn = 0; turn < 9; turn++) {
    done = [];
    vi.advanceTimersByTime(TURN_MS);
    turns.push(done);
  }
  expect(turns).toEqual([
    ['first'],
    ['first drawn', 'with it'],
    ['first in the list'],
    ['second'],
    ['second drawn', 'with it'],
    ['second in the list'],
    ['bar'],
    ['neighbour'],
    [],
  ]);
});

test('an edit finds what was done before it', () => {
  afterLook(() => {
    done.push('completed');
    drawListAfterAnswer(() => done.push('in the list'));
    drawAfterAnswer(() => done.push('drawn'));
  });
  finishAnswers();
  done.push('edit');
  vi.runAllTimers();
  expect(done).toEqual(['completed', 'drawn', 'in the list', 'edit']);
});

test('an app that leaves the screen answers first', () => {
  afterLook(() => done.push('first'));
  afterLook(() => done.push('second'));
  afterAnswers(() => done.push('bar'));
  tell('background');
  expect(done).toEqual(['first', 'second', 'bar']);
  afterLook(() => done.push('unseen'));
  expect(done).toHaveLength(4);
  tell('active');
  vi.runAllTimers();
  expect(done).toHaveLength(4);
});
