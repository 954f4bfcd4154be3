import { expect, test } from 'vitest';
import { enTranslation } from '../i18n/en';
import { draftPlaceholder, placeholderRollFor } from './draftPlaceholder';

const MONDAY = '2026-12-21';

function t(key: string, values: Record<string, string> = {}): string {
  const text = key.split('.').reduce<any>((part, name) => part[name], enTranslation);
  return text.replace(/{{(\w+)}}/g, (_: string, name: string) => values[name]);
}

test.each([
  { day: MONDAY, text: 'New task' },
  { day: '2026-12-22', text: 'New task tomorrow' },
  { day: '2026-12-20', text: 'New task yesterday' },
  { day: '2026-12-27', text: 'New task on Sunday' },
  { day: '2026-12-28', text: 'New task on Dec 28' },
  { day: '2026-12-19', text: 'New task on Dec 19' },
  { day: '2026-12-22', bookmark: 'Errands', text: 'New task under Errands' },
  { day: '2026-12-22', bookmark: '', text: 'New task under Bookmark' },
])('$day gives "$text"', ({ day, bookmark, text }) => {
  expect(draftPlaceholder(t, day, MONDAY, bookmark)).toBe(text);
});

test.each([
  { from: 'New task', to: 'New task tomorrow', days: 1, roll: 1, stay: 8 },
  { from: 'New task tomorrow', to: 'New task', days: -1, roll: -1, stay: 8 },
  { from: 'New task tomorrow', to: 'New task on Friday', days: 3, roll: 1, stay: 9 },
  { from: 'New task on Sunday', to: 'New task on Saturday', days: -1, roll: -1, stay: 12 },
  { from: 'New task tomorrow', to: 'New task under Errands', days: 0, bookmark: 'b1', roll: 1, stay: 9 },
])('"$from" rolls to "$to"', ({ from, to, days, bookmark = null, roll, stay }) => {
  const day = `2026-12-${21 + days}`;
  expect(placeholderRollFor({ text: from, day: MONDAY, bookmark: null }, { text: to, day, bookmark })).toEqual({
    roll,
    stay,
  });
});

test('a renamed bookmark does not roll', () => {
  const record = { day: MONDAY, bookmark: 'b1' };
  expect(placeholderRollFor({ ...record, text: 'under A' }, { ...record, text: 'under B' })).toEqual({
    roll: 0,
    stay: 0,
  });
});
