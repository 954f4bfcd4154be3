import { expect, test } from 'vitest';
import { offeredPresets } from './presetPick';

test.each([
  { day: '2026-03-10', expected: ['soon', 'ahead'] },
  { day: '2026-03-11', expected: ['past', 'soon', 'now', 'ahead'] },
])('for $day, the times of day that still come and every offset are offered', ({ day, expected }) => {
  const preset = (id: string, type: string, time: string | null = null) => ({ id, type, time, text: id, offset: 900 });
  const presets = [
    preset('past', 'atTime', '09:00'),
    preset('soon', 'offset'),
    preset('now', 'atTime', '12:00'),
    preset('ahead', 'atTime', '12:01'),
    preset('unknown', 'weekly', '18:00'),
  ];
  const offered = offeredPresets(presets as never, day, new Date('2026-03-10T12:00:30'));
  expect(offered.map(({ id }) => id)).toEqual(expected);
});
