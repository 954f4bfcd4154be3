import { expect, test } from 'vitest';
import { clearParkRight, draftClusterWidth, inlineWidthFor } from './composerCluster';

test.each([
  { clear: false, plus: false, quick: true, width: 9 },
  { clear: false, plus: true, quick: true, width: 77 },
  { clear: true, plus: false, quick: false, width: 41 },
  { clear: true, plus: false, quick: true, width: 45 },
  { clear: true, plus: true, quick: false, width: 77 },
  { clear: true, plus: true, quick: true, width: 113 },
])('clear $clear, plus $plus, quick $quick take $width', ({ width, ...controls }) => {
  expect(draftClusterWidth(controls)).toBe(width);
});

test('the clear button waits where it will stand', () => {
  expect(clearParkRight({ plus: true, quickAhead: true })).toBe(4);
  expect(clearParkRight({ plus: false, quickAhead: false })).toBe(36);
  expect(clearParkRight({ plus: false, quickAhead: true })).toBe(72);
});

test('text beside the controls has what the row leaves', () => {
  expect(inlineWidthFor({ row: 300.7, lead: 18, cluster: 77, clearance: 10 })).toBe(195);
  expect(inlineWidthFor({ row: 0, lead: 18, cluster: 77, clearance: 10 })).toBe(0);
  expect(inlineWidthFor({ row: 50, lead: 18, cluster: 77, clearance: 10 })).toBe(0);
});
