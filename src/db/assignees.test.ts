import { expect, test } from 'vitest';
import { normalizeAssigneeIds, serializeAssigneeIds, toggleAssigneeId, wouldExceedAssigneeLimit } from './assignees';

test.each([
  { given: '[" Bob ", "bob", "", 7, "ann"]', ids: ['ann', 'bob'] },
  { given: ['b', 'A'], ids: ['a', 'b'] },
  { given: 'bob', ids: [] },
  { given: '{"a": 1}', ids: [] },
  { given: null, ids: [] },
])('$given reads as $ids', ({ given, ids }) => {
  expect(normalizeAssigneeIds(given)).toEqual(ids);
  expect(serializeAssigneeIds(given)).toBe(ids.length ? JSON.stringify(ids) : null);
});

test('a toggle knows an id in any spelling', () => {
  expect(toggleAssigneeId(['ann'], ' ANN')).toEqual([]);
  expect(toggleAssigneeId(['bob'], 'Ann')).toEqual(['ann', 'bob']);
  expect(toggleAssigneeId(['bob'], '  ')).toEqual(['bob']);
});

test.each([
  { before: 20, after: 21, exceeds: true },
  { before: 21, after: 21, exceeds: false },
  { before: 22, after: 21, exceeds: false },
])('from $before to $after assignees', ({ before, after, exceeds }) => {
  const people = (count: number) => Array.from({ length: count }, (_, index) => `person-${index}`);
  expect(wouldExceedAssigneeLimit(people(before), people(after))).toBe(exceeds);
});
