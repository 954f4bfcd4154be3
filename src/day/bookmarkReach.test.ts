import { expect, test } from 'vitest';
import { bookmarkInReach, bookmarkSlotsOf } from './bookmarkReach';
import { overdueBandHold } from './overdueBand';

const rows = (text: string) =>
  [...text].map((sign, index) => ({
    id: `${sign}${index}`,
    _kind: sign === 'b' ? 'bookmark' : sign === 't' ? 'completedToggle' : 'task',
    completed: sign === 'x',
  }));

const window = { viewport: 464, topInset: 64, bottomInset: 100, rowHeight: 60 };

// Five rows fit into the window.
test.each([
  { where: 'the top of the list', page: 'boobo', offset: 20, expected: null },
  { where: 'two bookmarks in sight', page: 'obobooooo', offset: 40, expected: 'b3' },
  { where: 'a bookmark half under the lower edge', page: 'ooooooboo', offset: 90, expected: null },
  { where: 'inside a section', page: 'boooooooooo', offset: 120, expected: 'b0' },
  { where: 'the completed rows', page: 'boootxxxxxxxx', offset: 300, expected: null },
])('at $where', ({ page, offset, expected }) => {
  expect(bookmarkInReach(bookmarkSlotsOf(rows(page)), { ...window, offset })).toBe(expected);
});

test.each([
  { when: 'a session begins', held: 0, live: 700, session: true, expected: 700 },
  { when: 'the keyboard has taken its part', held: 700, live: 400, session: true, expected: 700 },
  { when: 'the keyboard still goes down', held: 700, live: 650, session: false, expected: 700 },
  { when: 'the list is back', held: 700, live: 699.6, session: false, expected: 0 },
])('the height for overdue rows when $when', ({ held, live, session, expected }) => {
  expect(overdueBandHold(held, live, session)).toBe(expected);
});
