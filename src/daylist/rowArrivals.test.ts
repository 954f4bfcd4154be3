import { beforeEach, expect, test, vi } from 'vitest';
import {
  announceArrival,
  announceSyncArrival,
  arrivalAt,
  arrivalScrollShift,
  landSyncArrival,
  playSyncLeave,
  type RowSlices,
  setSyncLeave,
  syncArrivalAt,
  syncedRowChanges,
  syncLeavingIds,
} from './rowArrivals';

beforeEach(() => void vi.useFakeTimers({ now: 0 }));

test('an arrival lives a moment, and syncs that follow each other arrive together', () => {
  announceArrival('a', { slide: true, now: 0 });
  expect(arrivalAt(349)?.id).toBe('a');
  expect(arrivalAt(351)).toBeNull();

  announceSyncArrival(new Set('a'), 0);
  announceSyncArrival(new Set('b'), 1000);
  expect(announceSyncArrival(new Set(), 1000)).toBe(false);
  landSyncArrival(1010);
  expect([...(syncArrivalAt(1360)?.ids ?? [])]).toEqual(['a', 'b']);
  expect(syncArrivalAt(1361)).toBeNull();
});

test('a row on another day has changed, one that is nowhere was removed', () => {
  const slices = (days: Record<string, string[]>) =>
    ({
      tasks: {
        tasks: Object.fromEntries(
          Object.entries(days).map(([dateString, ids]) => [dateString, ids.map((id) => ({ id, dateString }))]),
        ),
      },
    }) as unknown as RowSlices;
  const { ids, removed } = syncedRowChanges(
    slices({ d1: ['same', 'moved', 'gone'] }),
    slices({ d1: ['same'], d2: ['moved', 'new'] }),
  );
  expect([...ids].sort()).toEqual(['gone', 'moved', 'new']);
  expect([...removed]).toEqual(['gone']);
});

test('a leave that nobody settles shows its rows again, and one settled late changes nothing', () => {
  const shownAgain: string[][] = [];
  const unregister = setSyncLeave({
    fade: (removed) => ({ ids: [...removed], ms: 100 }),
    unfade: (ids) => void shownAgain.push([...ids]),
  });
  const first = playSyncLeave(new Set('ab'));
  expect(playSyncLeave(new Set('c'))).toBeNull();
  expect([...(syncLeavingIds() ?? [])]).toEqual(['a', 'b']);
  vi.advanceTimersByTime(2000);
  expect(syncLeavingIds()).toBeNull();
  first?.settle();
  playSyncLeave(new Set('cd'))?.settle(new Set('c'));
  expect(shownAgain).toEqual([['a', 'b'], ['d']]);
  unregister();
  expect(playSyncLeave(new Set('e'))).toBeNull();
});

test.each([
  ['at the top nothing moves', 'ABCD', 'XYABCD', 0, undefined, 0],
  ['rows above push the view down', 'ABCD', 'XYABCD', 130, undefined, 120],
  ['no further than the content reaches', 'ABCD', 'XYABCD', 130, 200, 70],
  ['the row above stands in for one that is gone', 'ABCD', 'BD', 130, undefined, -60],
])('%s', (_, before, after, offset, maxOffset, expected) => {
  const rowsOf = (ids: string) => [...ids].map((id) => ({ id }));
  expect(arrivalScrollShift({ before: rowsOf(before), after: rowsOf(after), offset, rowHeight: 60, maxOffset })).toBe(
    expected,
  );
});
