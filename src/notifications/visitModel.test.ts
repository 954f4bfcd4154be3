import { expect, test } from 'vitest';
import { newVisit, type Visit, visitMoved, visitSaw, visitTicked, visitViewOf } from './visitModel';

const viewOf = (selectedDate: string, filterId: string | null = null) =>
  visitViewOf({ selectedDate, filterId, separateNotes: false });
const [monday, tuesday] = [viewOf('2026-03-02'), viewOf('2026-03-03')];
const looked: Visit = visitSaw(newVisit(monday, 0), ['a', 'b', 'a'], '2026-03-02');

test('rows count as seen a moment after a slide, unless the user comes straight back', () => {
  const slid = visitMoved(looked, tuesday, 2000);
  expect(slid.seen).toEqual([]);
  expect(visitTicked(slid.visit, 2299).seen).toEqual([]);
  expect(visitTicked(slid.visit, 2300).seen).toEqual(['a', 'b']);
  expect(visitMoved(slid.visit, monday, 2200)).toEqual({ visit: looked, seen: [] });
});

test('rows that only flew past stay new', () => {
  expect(visitMoved(looked, tuesday, 299).visit.parked).toEqual([]);
});

test('another list settles this visit and the parked ones at once', () => {
  const slid = visitSaw(visitMoved(looked, tuesday, 2000).visit, ['c'], '2026-03-03');
  expect(visitMoved(slid, viewOf('2026-03-03', 'l1'), 2100)).toMatchObject({
    seen: ['c', 'a', 'b'],
    visit: { parked: [] },
  });
});

test('a report from a page that the user has left does not count, except in the notes view', () => {
  expect(visitSaw(looked, ['c'], '2026-03-03')).toBe(looked);
  const notes = newVisit(visitViewOf({ selectedDate: '2026-03-02', separateNotes: true, viewMode: 'notes' }), 0);
  expect(visitSaw(notes, ['c'], '2026-03-03').ids).toEqual(['c']);
});
