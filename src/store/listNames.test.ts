import { expect, test } from 'vitest';
import { firstUnusedPresetColor, listDisplayName, PRESET_COLORS } from './listNames';

const translate = (key: string) => `[${key}]`;

test.each([
  { list: 'Work', translationKey: 'work', shows: '[lists.work]' },
  { list: ' Work ', translationKey: 'work', shows: '[lists.work]' },
  { list: 'work', translationKey: 'work', shows: 'work' },
  { list: 'Personal', translationKey: 'work', shows: 'Personal' },
  { list: 'Groceries', translationKey: null, shows: 'Groceries' },
  { list: 'Toys', translationKey: 'toString', shows: 'Toys' },
])('"$list" with the key $translationKey shows $shows', ({ shows, ...list }) => {
  expect(listDisplayName(list, translate)).toBe(shows);
  expect(listDisplayName(list)).toBe(list.list);
});

test('a new list takes the first preset colour that is free, or the first of all', () => {
  expect(firstUnusedPresetColor([{ color: PRESET_COLORS[0] }, { color: PRESET_COLORS[2] }])).toBe(PRESET_COLORS[1]);
  expect(firstUnusedPresetColor([{ color: PRESET_COLORS[0].toLowerCase() }])).toBe(PRESET_COLORS[0]);
  expect(firstUnusedPresetColor(PRESET_COLORS.map((color) => ({ color })))).toBe(PRESET_COLORS[0]);
});
