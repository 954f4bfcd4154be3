import { expect, test, vi } from 'vitest';
import { createVideoProgress, leadFraction, scrubTargetMs, steppedMs, videoFraction } from './videoProgress';

test('the bar hears of changes only, and a known length stays known', () => {
  const progress = createVideoProgress();
  const heard = vi.fn();
  const stop = progress.subscribe(heard);
  progress.set('a', { positionMs: 0 });
  expect(heard).not.toHaveBeenCalled();
  expect(progress.get('a')).toBe(progress.get('b'));
  progress.set('a', { positionMs: 10, durationMs: 900 });
  progress.set('a', { durationMs: 0 });
  expect(progress.get('a')).toEqual({ positionMs: 10, durationMs: 900 });
  expect(heard).toHaveBeenCalledTimes(1);
  stop();
  progress.set('a', { positionMs: 20 });
  expect(heard).toHaveBeenCalledTimes(1);
});

test('no place lies outside of the video', () => {
  expect([steppedMs(null, -5000, 0), steppedMs(3000, 5000, 6000), steppedMs(3000, 5000, 0)]).toEqual([0, 6000, 8000]);
  expect([scrubTargetMs(1.4, 10_000), scrubTargetMs(0.5, 0)]).toEqual([10_000, 0]);
  expect([leadFraction(0, 1000), videoFraction(500, 0), videoFraction(2000, 1000)]).toEqual([0.25, 0, 1]);
});
