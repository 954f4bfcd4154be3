import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { nodeDevice } from '../../tests/nodeDevice';
import { provideDevice } from '../platform/device';
import type { LifecycleState } from '../platform/system';
import { afterLook, finishAnswers } from './afterLook';

let tell: (state: LifecycleState) => void;
let done: string[];

beforeEach(() => {
  vi.useFakeTimers();
  vi.stubGlobal('requestAnimationFrame', (run: () => void) => setTimeout(run, 16));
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
  expect(() => vi.advanceTimersByTime(17)).toThrow('broken');
  expect(done).toEqual(['first']);
  vi.advanceTimersByTime(17);
  expect(done).toEqual(['first', 'second']);
  afterLook(() => done.push('third'));
  vi.advanceTimersByTime(17);
  expect(done).toEqual(['first', 'second', 'third']);
});

test('an edit finds what was done before it', () => {
  afterLook(() => done.push('completed'));
  finishAnswers();
  done.push('edit');
  vi.runAllTimers();
  expect(done).toEqual(['completed', 'edit']);
});

test('an app that leaves the screen answers first', () => {
  afterLook(() => done.push('first'));
  afterLook(() => done.push('second'));
  tell('background');
  expect(done).toEqual(['first', 'second']);
  afterLook(() => done.push('unseen'));
  expect(done).toHaveLength(3);
  tell('active');
  vi.runAllTimers();
  expect(done).toHaveLength(3);
});
