import { expect, test } from 'vitest';
import { drumGlyphFrame, rollOrigin } from './modeDrum';

const TASKS = 0;
const NOTES = 1;

test.each([
  { swap: 0, side: TASKS, translateY: 0, scale: 1, opacity: 1, turn: 0 },
  { swap: 0, side: NOTES, translateY: -25, scale: 0.8, opacity: 0, turn: 90 },
  { swap: 0.5, side: TASKS, translateY: 17.68, scale: 0.9, opacity: 0.5, turn: -45 },
  { swap: 0.5, side: NOTES, translateY: -17.68, scale: 0.9, opacity: 0.5, turn: 45 },
  { swap: 1, side: TASKS, translateY: 25, scale: 0.8, opacity: 0, turn: -90 },
])('the glyph of side $side at $swap of a roll to the notes', ({ swap, side, turn, ...expected }) => {
  const frame = drumGlyphFrame(swap, TASKS, side, 50, false);
  expect(frame.translateY).toBeCloseTo(expected.translateY, 2);
  expect(frame.scale).toBeCloseTo(expected.scale);
  expect(frame.opacity).toBeCloseTo(expected.opacity);
  expect(Number.parseFloat(frame.rotateX)).toBeCloseTo(turn);
});

test('a roll begins where the last one rests, and turns back on its own way', () => {
  expect(rollOrigin(1, 1, 0)).toBe(1);
  expect(rollOrigin(0.4, 1, 0)).toBe(0);
});
