import { expect, test } from 'vitest';
import { initI18n } from '../i18n/i18n';
import { type Device, provideDevice } from '../platform/device';
import { formatMovedTitle } from './movedTitle';

provideDevice({ locale: { uses24HourClock: () => true } } as unknown as Device);

// 20 December 2026 is a Sunday.
test.each([
  ['2026-12-19', 'Moved to yesterday', 'Perkelta į vakarykštę dieną'],
  ['2026-12-21', 'Moved to tomorrow', 'Perkelta į rytdieną'],
  ['2026-12-23', 'Moved to Wednesday', 'Perkelta į trečiadienį'],
  ['2026-12-27', 'Moved to Dec 27', 'Perkelta į gruodžio 27 d.'],
  ['2026-12-18', 'Moved to Dec 18', 'Perkelta į gruodžio 18 d.'],
])('%s: %s', (day, english, lithuanian) => {
  initI18n('en');
  expect(formatMovedTitle(day, '2026-12-20')).toBe(english);
  initI18n('lt');
  expect(formatMovedTitle(day, '2026-12-20')).toBe(lithuanian);
});

test('a kept reminder is named', () => {
  initI18n('en');
  const time = new Date(2026, 11, 21, 9, 5).toISOString();
  expect(formatMovedTitle('2026-12-21', '2026-12-20', time)).toBe('Moved to tomorrow, 9:05');
});
