import { beforeAll, expect, test } from 'vitest';
import i18n, { initI18n } from '../i18n/i18n';
import { allClearHint, allClearInSight, allClearStands, openElsewhere } from './allClear';

beforeAll(() => void initI18n('en'));

const day = { done: 3, hour: 21, listName: null, openElsewhere: 0 };

test.each([
  ['evening', day, '3 tasks done today · enjoy the evening'],
  ['before five', { ...day, hour: 4 }, '3 tasks done today · sleep well'],
  ['from five', { ...day, hour: 5, done: 1 }, '1 task done today · the day is yours'],
  ['from noon', { ...day, hour: 12 }, '3 tasks done today · enjoy the afternoon'],
  ['late', { ...day, hour: 22 }, '3 tasks done today · sleep well'],
  ['a list', { ...day, listName: 'Work', openElsewhere: 1 }, '3 tasks done in Work today · 1 left elsewhere'],
  ['a list alone', { ...day, listName: 'Work' }, '3 tasks done in Work today · enjoy the evening'],
])('the hint: %s', (_, hint, expected) => {
  expect(allClearHint(i18n.t, hint)).toBe(expected);
});

test('tasks of hidden lists are not left elsewhere', () => {
  const tasks = [{ listId: 'a' }, { listId: 'b' }, { listId: 'hidden' }, { listId: null }, { completed: true }];
  expect(openElsewhere(tasks, { listId: 'a', hiddenListIds: ['hidden'] })).toBe(2);
});

test('the block stands below rows, and is in sight as a whole or not at all', () => {
  expect(allClearStands([{ completed: true }], { completedShown: false })).toBe(false);
  expect(allClearStands([{ completed: true }], { completedShown: true })).toBe(true);
  expect(allClearStands([{ completed: true }, {}], { completedShown: false })).toBe(true);
  const place = (top: number) => ({ top, bandTop: 64, bandBottom: 600 });
  expect([43, 44, 554, 555].map((top) => allClearInSight(place(top)))).toEqual([false, true, true, false]);
  expect(allClearInSight(null)).toBe(false);
});
