import { expect, test } from 'vitest';
import { sizeText } from './byteSizes';

test.each([
  [0, '0 B'],
  [-1, '0 B'],
  [Number.NaN, '0 B'],
  [1023, '1023 B'],
  [1024, '1 KB'],
  [1024 ** 2, '1.0 MB'],
  [99.96 * 1024 ** 2, '100.0 MB'],
  [150 * 1024 ** 2, '150 MB'],
  [1024 ** 3, '1.0 GB'],
  [5 * 1024 ** 5, '5120 TB'],
])('%d bytes read "%s"', (bytes, text) => {
  expect(sizeText(bytes)).toBe(text);
});
