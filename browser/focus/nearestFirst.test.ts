import { expect, test } from 'vitest';
import { nearestFirst } from './nearestFirst';

const place = (name: string, top: number, left = 0) => ({ name, top, left });

test.each([
  { from: 'first', order: 'second left, second right, third' },
  { from: 'second right', order: 'third, second left, first' },
  { from: 'third', order: 'second right, second left, first' },
])('what stands around the $from of parts drawn in another order', ({ from, order }) => {
  const parts = [place('third', 90), place('second right', 40, 20), place('first', 0), place('second left', 40)];
  const around = nearestFirst(parts, parts.find(({ name }) => name === from)!);
  expect(around.map(({ name }) => name).join(', ')).toBe(order);
});
