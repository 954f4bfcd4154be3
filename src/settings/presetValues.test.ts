import { expect, test } from 'vitest';
import { newPreset, stepOffset, stepTime } from './presetValues';

test.each([
  [300, 'minutes', -1, 60],
  [60, 'minutes', 1, 360],
  [55 * 60, 'minutes', 1, 59 * 60],
  [23 * 3600, 'hours', 1, 24 * 3600],
  [3600, 'hours', -1, 60],
  [930, 'hours', 1, 4500],
] as const)('an offset of %i seconds, %s by %i, becomes %i', (offset, part, by, expected) => {
  expect(stepOffset(offset, part, by)).toBe(expected);
});

test.each([
  ['09:05', 'hours', -1, '8:05'],
  ['23:00', 'hours', 1, '23:00'],
  ['9:55', 'minutes', 1, '9:55'],
  ['09:58', 'minutes', 1, '9:58'],
  ['9:03', 'minutes', -1, '9:00'],
  ['', 'minutes', 1, '9:05'],
] as const)('the time %s, %s by %i, becomes %s', (time, part, by, expected) => {
  expect(stepTime(time, part, by)).toBe(expected);
});

test('a new preset comes last, also after one whose key is damaged', () => {
  const preset = { text: 'x', type: 'offset' } as const;
  const presets = [
    { ...preset, id: 'a', sortKey: 'a1' },
    { ...preset, id: 'b', sortKey: 'zz damaged' },
  ];
  expect(newPreset(presets).sortKey).toBe('a2');
});
