import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { ToastStay } from './toastStay';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

function aStay() {
  const onLeave = vi.fn(() => 200);
  const onGone = vi.fn();
  return { onLeave, onGone, stay: new ToastStay({ onLeave, onGone }) };
}

test('a toast that is sent away, swiped and out of time at once leaves once', () => {
  const { stay, onLeave, onGone } = aStay();
  stay.show(1000);
  vi.advanceTimersByTime(990);
  stay.leave('left');
  stay.leave('up');
  vi.advanceTimersByTime(5000);
  stay.leave('up');
  expect(onLeave.mock.calls).toEqual([['left']]);
  expect(onGone).toHaveBeenCalledTimes(1);
});

test('a toast changed on its way out comes back and leaves later', () => {
  const { stay, onGone } = aStay();
  stay.show(1000);
  stay.leave('right');
  vi.advanceTimersByTime(100);
  expect(stay.show(1000)).toBe(true);
  vi.advanceTimersByTime(1100);
  expect(onGone).not.toHaveBeenCalled();
  vi.advanceTimersByTime(100);
  expect(onGone).toHaveBeenCalledTimes(1);
});

test('time that runs out under a finger counts when it lets go', () => {
  const { stay, onGone } = aStay();
  stay.show(1000);
  stay.hold();
  vi.advanceTimersByTime(5000);
  expect(onGone).not.toHaveBeenCalled();
  stay.release();
  vi.advanceTimersByTime(200);
  expect(onGone).toHaveBeenCalledTimes(1);
});
