import { expect, test } from 'vitest';
import {
  MIN_DAMPING_RATIO,
  SPRING_BOUNCY,
  SPRING_GENTLE,
  SPRING_SETTLE,
  SPRING_SNAPPY,
  SPRING_STORY,
  springArrivalMs,
  springFromRest,
  springSettleMs,
} from './motion';
import { DEFAULT_ANIMATION_CONFIG, PAGER_SPRING_CONFIG } from './uiConstants';

test.each([
  { name: 'SNAPPY', spring: SPRING_SNAPPY, times: [165.66, 368.97] },
  { name: 'SETTLE', spring: SPRING_SETTLE, times: [232.81, 621.43] },
  { name: 'BOUNCY', spring: SPRING_BOUNCY, times: [220.26, 945.77] },
  { name: 'GENTLE', spring: SPRING_GENTLE, times: [589.44, 821.04] },
  { name: 'STORY', spring: SPRING_STORY, times: [927.7, 2066.23] },
])('$name arrives and settles in its time', ({ spring, times: [arrival, settled] }) => {
  expect(springArrivalMs(spring)).toBeCloseTo(arrival, 1);
  expect(springSettleMs(spring)).toBeCloseTo(settled, 1);
  expect(springFromRest(spring, springArrivalMs(spring))).toBeCloseTo(1, 9);
  expect(spring.damping / (2 * Math.sqrt(spring.stiffness))).toBeGreaterThan(MIN_DAMPING_RATIO - 1e-9);
});

test.each([
  { damping: 'under', spring: SPRING_SNAPPY, expected: 0.8134 },
  { damping: 'critical', spring: PAGER_SPRING_CONFIG, expected: 0.8009 },
  { damping: 'over', spring: DEFAULT_ANIMATION_CONFIG, expected: 0.3753 },
])('a spring with $damping damping after 100 ms', ({ spring, expected }) => {
  expect(springFromRest(spring, 100)).toBeCloseTo(expected, 4);
  expect(springFromRest(spring, Number.NaN)).toBe(0);
});
