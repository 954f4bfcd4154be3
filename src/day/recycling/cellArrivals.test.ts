import { expect, test } from 'vitest';
import { cellArrival, cellSyncArrival } from './cellArrivals';

const cell = { prevId: 'a', id: 'a', prevTop: 60, top: 120 };

test.each([
  ['makes room for a new one', {}, 'slide', 'slide'],
  ['makes room on a page that was scrolled along', { top: 180, shift: 60 }, 'slide', 'slide'],
  ['moves by less than a slot', { top: 119 }, null, 'slide'],
  ['stands where it was, on a page that was scrolled along', { shift: 60 }, null, null],
  ['moves anyhow', { listMoving: true }, null, null],
  ['was another row before', { prevId: 'b' }, null, null],
  ['has just come', { id: 'new' }, 'enter', 'enter'],
  ['has come before', { prevId: 'new', id: 'new' }, null, 'slide'],
])('a row that %s', (_, change, own, synced) => {
  const moved = { ...cell, ...change };
  expect(cellArrival({ ...moved, arrival: { id: 'new', slide: true }, rowHeight: 60 })).toBe(own);
  expect(cellSyncArrival({ ...moved, synced: { ids: new Set(['new']) } })).toBe(synced);
});
