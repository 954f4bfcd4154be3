import { expect, test } from 'vitest';
import { sheetSeatFor } from './sheetTiles';

test.each([
  { keyboard: 'a high keyboard', height: 336, tiles: 290, bottomInset: 0, seat: 336 },
  { keyboard: 'a low keyboard', height: 240, tiles: 290, bottomInset: 0, seat: 300 },
  { keyboard: "a low keyboard over the phone's own bar", height: 240, tiles: 290, bottomInset: 34, seat: 324 },
  { keyboard: 'tiles that are still to be drawn', height: 240, tiles: 0, bottomInset: 0, seat: 240 },
])('the sheet in the place of $keyboard', ({ height, seat, tiles, bottomInset }) => {
  expect(sheetSeatFor({ keyboard: height, tiles, bottomInset })).toBe(seat);
});
