import { expect, test } from 'vitest';
import { speedAt, stepsOf } from './fingerWays';

const at = (time: number, x: number) => ({ x, y: 0, time });

test.each([
  { finger: 'that came down and was seen once', places: [at(0, 0), at(20, -60)], lifted: 25, speed: -3000 },
  { finger: 'that turned back at the end', places: [at(0, 0), at(40, 90), at(80, 100), at(100, 50)], speed: -2500 },
  { finger: 'that rested before its flick', places: [at(0, 0), at(300, 20), at(316, 60)], speed: 2500 },
  { finger: 'that rested before it left', places: [at(0, 0), at(16, 30), at(32, 60)], lifted: 100, speed: 0 },
  { finger: 'that only came down', places: [at(0, 0)], speed: 0 },
])('the speed of a finger $finger', ({ places, lifted = places[places.length - 1].time, speed }) => {
  expect(Math.round(speedAt(lifted, places).x)).toBe(speed);
});

test('a first report from far away is heard in small steps, as far as gestures begin', () => {
  const steps = [...stepsOf(at(0, 0), at(0, 0), { x: 80, y: 30, time: 20 })];
  const aside = steps.find(({ x }) => x > 10);
  expect(aside?.y).toBeLessThan(5);
  expect(steps.at(-1)?.x).toBeCloseTo(22, 0);
  expect([...stepsOf(at(0, 0), { x: 80, y: 30, time: 20 }, { x: 120, y: 45, time: 30 })]).toEqual([]);
});
