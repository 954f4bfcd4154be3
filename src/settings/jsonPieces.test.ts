import { expect, test } from 'vitest';
import { jsonPieces } from './jsonPieces';

test.each([
  ['nothing', null],
  ['a number', 7],
  ['empty ones', { records: [], account: {} }],
  [
    'records',
    { account: { email: 'a@b.c' }, records: [{ text: 'Two\nlines', ids: ['a', 'b'] }, null, [[1], {}]], at: 1 },
  ],
  ['a list', [{ a: [{ b: [1, { c: 'd' }] }] }, 'text']],
])('%s: the pieces are the text', (_name, value) => {
  expect([...jsonPieces(value)].join('')).toBe(JSON.stringify(value, null, 2));
});

test('no piece holds more than one record', () => {
  const records = Array.from({ length: 100 }, (_, id) => ({ id, text: 'x'.repeat(100) }));
  expect(Math.max(...[...jsonPieces({ records })].map(({ length }) => length))).toBeLessThan(200);
});
