import { expect, test } from 'vitest';
import {
  displayListFields,
  normalizeListPrefsWrite,
  parseFetchedListPrefs,
  resolveListSortMode,
  sharedListPrefChanges,
} from './listPrefRules';
import type { List } from './records';

const aList = (fields: Partial<List>): List => ({ id: 'l', list: 'List', ...fields });

test.each([
  { list: 'hidden by another owner', fields: { ownerId: 'o', ownerHiddenFromAll: true }, hidden: false },
  { list: 'hidden by its user', fields: { ownerHiddenFromAll: true }, hidden: true },
  {
    list: "shown against the owner's flag",
    fields: { ownerHiddenFromAll: true, userHiddenFromAll: false },
    hidden: false,
  },
  { list: 'fresh from the form', fields: { hiddenFromAll: true }, hidden: true },
])('a list $list', ({ fields, hidden }) => {
  expect(displayListFields(aList(fields)).hiddenFromAll).toBe(hidden);
});

test("an owner's removed colour does not bring the shown one back", () => {
  expect(displayListFields(aList({ color: '#111111', ownerColor: null })).color).toBeNull();
});

test.each([
  { userSortMode: 'created', listSortMode: 'updated', sharedWithMe: true, expected: 'created' },
  { userSortMode: 'created', listSortMode: 'updated', sharedWithMe: false, expected: 'updated' },
  { userSortMode: 'byMood', listSortMode: 'byMood', sharedWithMe: true, expected: 'manual' },
])('sort mode of $userSortMode over $listSortMode, shared: $sharedWithMe', ({ expected, ...sources }) => {
  expect(resolveListSortMode({ ...sources, allSortMode: 'manual' })).toBe(expected);
});

test('only acceptable values are stored', () => {
  expect(normalizeListPrefsWrite({ color: null, hiddenFromAll: 'yes', sortMode: 'byMood', sortKey: 'a0' })).toEqual({
    color: null,
  });
  expect(normalizeListPrefsWrite({ color: '', hiddenFromAll: false, sortMode: 'manual' })).toEqual({
    hiddenFromAll: false,
    sortMode: 'manual',
  });
  expect(normalizeListPrefsWrite(null)).toEqual({});
});

test('an edit of a shared list stores what differs from what shows', () => {
  const list = aList({ color: '#111111', hiddenFromAll: true });
  expect(sharedListPrefChanges({ list, useOwnerColor: true, hidden: true })).toEqual({});
  expect(sharedListPrefChanges({ list, color: '#111111', hidden: false })).toEqual({ hiddenFromAll: false });
  const coloured = aList({ color: '#111111', userColor: '#111111' });
  expect(sharedListPrefChanges({ list: coloured, useOwnerColor: true })).toEqual({ color: null });
});

test.each([
  { answer: 'no list', input: { listId: 'l' }, expected: null },
  { answer: 'nothing in common', input: [{ listId: 'l', color: 'x' }, { listId: 'm' }], expected: null },
  {
    answer: 'an empty list, which covers every field',
    input: [],
    expected: { fields: ['sortKey', 'color', 'hiddenFromAll', 'sortMode'], prefs: {} },
  },
  {
    answer: 'wrong types and strange entries',
    input: [
      null,
      7,
      { color: 'x' },
      { listId: 'l', color: 5, hiddenFromAll: 1 },
      { listId: 'm', color: '#111111', hiddenFromAll: false },
    ],
    expected: {
      fields: ['color', 'hiddenFromAll'],
      prefs: { l: { color: null, hiddenFromAll: null }, m: { color: '#111111', hiddenFromAll: false } },
    },
  },
])('an answer with $answer', ({ input, expected }) => {
  expect(parseFetchedListPrefs(input)).toEqual(expected);
});
