import { expect, test } from 'vitest';
import { rangeEdit } from './fieldRevision';

test.each([
  { before: 'abc', after: 'abXc', start: 2, end: 2, text: 'X' },
  { before: 'aaa', after: 'aa', start: 2, end: 3, text: '' },
  { before: 'same', after: 'same', start: 4, end: 4, text: '' },
  { before: '', after: 'x', start: 0, end: 0, text: 'x' },
  { before: 'hello', after: '', start: 0, end: 5, text: '' },
  { before: 'a\u{1F600}b', after: 'a\u{1F601}b', start: 1, end: 3, text: '\u{1F601}' },
  { before: 'a\u{1F600}b', after: 'a\u{1FA00}b', start: 1, end: 3, text: '\u{1FA00}' },
])('"$before" becomes "$after"', ({ before, after, ...edit }) => {
  expect(rangeEdit(before, after)).toEqual(edit);
});
