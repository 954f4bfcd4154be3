import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import {
  armDraftStart,
  armEditStart,
  commitDraftStart,
  commitEditStart,
  dropDraftStart,
  EDIT_FOCUS_WAIT_MS,
  editStartPending,
  hurryEditStart,
} from './editStartGate';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => {
  vi.runAllTimers();
  vi.useRealTimers();
});

test('a start runs once, whether the keyboard or the wait comes first', () => {
  const byKeyboard = vi.fn();
  armDraftStart(byKeyboard);
  expect(commitDraftStart()).toBe(true);
  vi.runAllTimers();
  expect(byKeyboard.mock.calls).toEqual([['keyboard']]);

  const byWait = vi.fn();
  armDraftStart(byWait);
  vi.advanceTimersByTime(150);
  expect(commitDraftStart()).toBe(false);
  expect(byWait.mock.calls).toEqual([['wait']]);
});

test('a field that loses the focus in time begins no draft', () => {
  const start = vi.fn();
  armDraftStart(start);

  expect(dropDraftStart()).toBe(true);
  vi.runAllTimers();

  expect(start).not.toHaveBeenCalled();
});

test('an edit takes the place of a draft and answers only to its own keyboard', () => {
  const draft = vi.fn();
  const edit = vi.fn();
  armDraftStart(draft);
  armEditStart(edit, { wait: EDIT_FOCUS_WAIT_MS });

  expect(draft.mock.calls).toEqual([[undefined]]);
  expect([commitDraftStart(), dropDraftStart()]).toEqual([false, false]);
  expect(edit).not.toHaveBeenCalled();
  expect(commitEditStart('keyboard')).toBe(true);
  expect(edit.mock.calls).toEqual([['keyboard']]);
});

test('a focused field shortens the wait', () => {
  const start = vi.fn();
  expect(hurryEditStart(10)).toBe(false);
  armEditStart(start, { wait: 700 });
  vi.advanceTimersByTime(600);
  hurryEditStart(150);

  vi.advanceTimersByTime(149);
  expect(start).not.toHaveBeenCalled();
  vi.advanceTimersByTime(1);
  expect(start.mock.calls).toEqual([['wait']]);
});

test('a start armed by a start stays pending', () => {
  armEditStart(() => armDraftStart(() => {}));
  commitEditStart('wait');
  expect(editStartPending()).toBe(true);
});
