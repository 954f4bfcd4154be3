import { expect, test } from 'vitest';
import type { Bookmark } from '../db/records';
import type { RootState } from '../store/state';
import {
  edgeSortKeys,
  newRowDay,
  newRowSortKey,
  nextBookmarkMove,
  type PlacedRow,
  sectionSortKey,
} from './rowPlacement';

const DAY = '2026-12-22';
const mark = (id: string, sortKey: string, listId: string | null = null) => ({ id, sortKey, listId }) as Bookmark;
const row = (id: string, sortKey: string, flags: Partial<PlacedRow> = {}): PlacedRow => ({ id, sortKey, ...flags });

const stateWith = (separateNotes: boolean) =>
  ({
    tasks: { tasks: { [DAY]: [row('t', 'a5'), row('x', 'a8', { completed: true }), row('bad', '!')] } },
    notes: { notes: { [DAY]: [], '2026-12-01': [row('n', 'a1'), { ...row('old', 'a0'), archivedDate: 'then' }] } },
    bookmarks: { bookmarks: { [DAY]: [mark('b', 'a3')] } },
    settings: { separateNotes },
  }) as unknown as RootState;

test.each([
  { kind: 'task', position: 'top', above: 'a3' },
  { kind: 'note', position: 'top', above: 'a1' },
  { kind: 'task', position: 'bottom', below: 'a8' },
] as const)('a new $kind at the $position lies outside every row of its view', ({ kind, position, ...edge }) => {
  const key = newRowSortKey(stateWith(true), { kind, dateString: DAY }, position);
  const { above, below } = { above: undefined, below: undefined, ...edge };
  if (above) expect(key < above).toBe(true);
  else expect(key > below!).toBe(true);
});

const home = mark('home', 'a6', 'home');
const first = mark('first', 'a1');
const last = mark('last', 'a7');
const bookmarks = [first, home, last];
const rows = [
  row('done', 'a1V', { completed: true }),
  row('one', 'a2'),
  row('two', 'a6V'),
  row('far', 'a8'),
  ...bookmarks,
];

test.each([
  { position: 'top', bookmark: first, after: 'a1', before: 'a2' },
  { position: 'bottom', bookmark: first, after: 'a6V', before: 'a7' },
  { position: 'bottom', bookmark: home, after: 'a8', before: 'b' },
] as const)('a task at the $position of the section of $bookmark.id', ({ position, bookmark, after, before }) => {
  const key = sectionSortKey(bookmark, rows, bookmarks, position) ?? '';
  expect([after < key, key < before]).toEqual([true, true]);
});

test('a row moves right under the next bookmark of the filter', () => {
  const move = nextBookmarkMove(row('one', 'a2'), rows, bookmarks, 10);
  expect(move?.bookmark).toBe(last);
  expect(move && move.sortKey > 'a7' && move.sortKey < 'a8').toBe(true);
  expect(nextBookmarkMove(row('far', 'a8'), rows, bookmarks, 10)).toBeNull();
  expect(nextBookmarkMove(row('done', 'a1V', { completed: true }), rows, bookmarks, 10)).toBeNull();
});

test('a row at an edge of its zone has no key for that edge', () => {
  const zone = [row('a', 'a1'), row('b', 'a2'), row('pinned', 'a0', { pinned: true })];
  expect(edgeSortKeys(zone[0], zone)).toMatchObject({ top: null, bottom: expect.any(String) });
  expect(edgeSortKeys(zone[2], zone)).toEqual({ top: null, bottom: null });
});

test('nothing is filed on a past day', () => {
  expect(newRowDay('2026-12-21', DAY)).toBe(DAY);
  expect(newRowDay('2026-12-23', DAY)).toBe('2026-12-23');
});
