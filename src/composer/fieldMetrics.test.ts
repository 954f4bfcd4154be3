import { expect, test } from 'vitest';
import {
  fieldBaselineOffset,
  fieldFontScale,
  fieldHeightFor,
  fieldLinesFor,
  fieldMaxHeight,
  fieldScrollsAt,
} from './fieldMetrics';

test.each([
  { text: 'one line', lines: 1, scale: 1, height: 50, scrolls: false },
  { text: 'all lines that the field shows', lines: 4, scale: 1, height: 110, scrolls: false },
  { text: 'a line more', lines: 5, scale: 1, height: 130, scrolls: true },
  { text: 'as many lines in a larger font', lines: 4, scale: 1.3, height: 134, scrolls: true },
])('$text', ({ lines, scale, height, scrolls }) => {
  expect(fieldHeightFor(lines, scale)).toBe(height);
  expect(fieldScrollsAt(height, 4)).toBe(scrolls);
});

test('the field grows no further with the font, which itself has an end', () => {
  expect(fieldMaxHeight(4)).toBe(110);
  expect([0, 1.2, 3].map(fieldFontScale)).toEqual([1, 1.2, 1.3]);
});

test('lines are told from the height of their text', () => {
  expect(fieldLinesFor(78.4, 26)).toBe(3);
  expect(fieldLinesFor(0, 20)).toBe(1);
  expect(fieldLinesFor(40, 0)).toBe(1);
  expect(fieldBaselineOffset(50, 20)).toBe(15);
  expect(fieldBaselineOffset(10, 20)).toBe(0);
});
