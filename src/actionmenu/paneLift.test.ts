import { expect, test } from 'vitest';
import { paneLiftFor, paneLiftOffset } from './paneLift';

test.each([
  { field: 'under the keyboard', inputBottom: 150, lift: 62 },
  { field: 'in sight', inputBottom: 80, lift: 0 },
  { field: 'far down', inputBottom: 450, lift: 200 },
  { field: 'of no pane', inputBottom: 0, lift: 0 },
])('a field $field lifts the sheet by $lift', ({ inputBottom, lift }) => {
  expect(paneLiftFor({ inputBottom, seat: 400, keyboard: 300 })).toBe(lift);
});

test('the sheet rises in step with the keyboard', () => {
  expect(paneLiftOffset({ lift: 62, keyboard: 150, keyboardFull: 300 })).toBe(-31);
  expect(paneLiftOffset({ lift: 62, keyboard: 320, keyboardFull: 300 })).toBe(-62);
  expect(paneLiftOffset({ lift: 62, keyboard: 0, keyboardFull: 0 })).toBe(0);
});
