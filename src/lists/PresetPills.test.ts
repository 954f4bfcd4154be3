import { expect, test } from 'vitest';
import { offeredPresets } from './PresetPills';

test('only times of day that lie ahead are offered, and every offset', () => {
  const preset = (id: string, type: string, time: string | null = null) => ({ id, type, time, text: id, offset: 900 });
  const presets = [
    preset('past', 'atTime', '09:00'),
    preset('soon', 'offset'),
    preset('now', 'atTime', '12:00'),
    preset('ahead', 'atTime', '12:01'),
    preset('unknown', 'weekly', '18:00'),
  ];
  const offered = offeredPresets(presets as never, new Date('2026-03-10T12:00:30'));
  expect(offered.map(({ id }) => id)).toEqual(['soon', 'ahead']);
});
