import { expect, test } from 'vitest';
import { readRange } from './storedFiles';

test.each([
  { header: null, expected: null },
  { header: 'bytes=0-', expected: [0, 1000] },
  { header: 'bytes=100-199', expected: [100, 200] },
  { header: 'bytes=900-5000', expected: [900, 1000] },
  { header: 'bytes=-100', expected: [900, 1000] },
  { header: 'bytes=-5000', expected: [0, 1000] },
  { header: 'bytes=1000-', expected: 'unsatisfiable' },
  { header: 'bytes=0-1,5-6', expected: null },
])('$header of 1000 bytes', ({ header, expected }) => {
  expect(readRange(header, 1000)).toEqual(expected);
});
