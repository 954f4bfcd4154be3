import { expect, test } from 'vitest';
import { chevronBendFor, chevronFits, chevronTouchHeightFor } from './sheetChevron';

test('the chevron sinks into the bottom inset, and needs room under the tiles', () => {
  expect([chevronTouchHeightFor(0), chevronTouchHeightFor(48)]).toEqual([24, 54]);
  expect([chevronFits(26, 0), chevronFits(25, 0)]).toEqual([true, false]);
  expect([chevronFits(56, 48), chevronFits(55, 48)]).toEqual([true, false]);
});

test('it turns from up to down as the sheet rises', () => {
  expect([0, -50, -100, -130].map((drag) => chevronBendFor(drag, 100))).toEqual([24, 0, -24, -24]);
  expect(chevronBendFor(-50, 0)).toBe(24);
});
