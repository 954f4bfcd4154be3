import { afterEach, expect, test, vi } from 'vitest';
import type { DayRow } from '../../daylist/dayRow';
import { COMPLETED_TOGGLE_ID, COMPLETED_TOGGLE_KIND } from '../../daylist/hideCompleted';
import { announceSyncArrival } from '../../daylist/rowArrivals';
import { type Drawing, NOTHING_DRAWN, nextDrawing } from './drawnRows';

/** Small letters are open rows, capital ones the same when they are completed, and a digit is the toggle with its count. */
const rowsOf = (text: string) =>
  [...text].map((sign) =>
    Number.isNaN(Number(sign))
      ? ({ id: sign.toLowerCase(), completed: sign !== sign.toLowerCase(), _kind: 'task' } as DayRow)
      : ({ id: COMPLETED_TOGGLE_ID, _kind: COMPLETED_TOGGLE_KIND, count: Number(sign) } as DayRow),
  );
const textOf = (rows: readonly DayRow[]) =>
  rows.map((row) => ('count' in row ? row.count : row.completed ? row.id.toUpperCase() : row.id)).join('');

interface Page {
  rows: string;
  hidden?: string;
  struck?: string;
  released?: string;
  revealed?: boolean;
  viewKey?: string;
  isActive?: boolean;
}

function draw(last: Drawing, page: Page): Drawing {
  const { rows, hidden = '', struck, released, revealed = false, viewKey = 'today', isActive = true } = page;
  const frame = { rows: rowsOf(rows), records: rowsOf(hidden + rows), revealed, viewKey, isActive };
  return nextDrawing(last, frame, new Set(struck), new Set(released));
}
const seen = ({ rows, leaving }: Drawing) => `${textOf(rows)}${leaving.size ? ` -${[...leaving].join('')}` : ''}`;
/** When the motion is over. */
const rest = (drawing: Drawing): Drawing => ({ ...drawing, rows: drawing.standing, leaving: new Set() });

afterEach(() => void vi.useRealTimers());

const open = draw(NOTHING_DRAWN, { rows: 'abc1', hidden: 'Z' });
const revealed = draw(NOTHING_DRAWN, { rows: 'abc1Z', revealed: true });

test.each<[string, Drawing, Array<[Page, string]>]>([
  [
    'a hidden row folds once its strike is drawn, and is counted then',
    open,
    [
      [{ rows: 'bc2', hidden: 'AZ', struck: 'a' }, 'Abc1'],
      [{ rows: 'bc2', hidden: 'AZ', released: 'a' }, 'Abc2 -a'],
    ],
  ],
  [
    'a row that is taken back never moves',
    open,
    [
      [{ rows: 'bc2', hidden: 'AZ', struck: 'a' }, 'Abc1'],
      [{ rows: 'abc1', hidden: 'Z', struck: 'a' }, 'abc1'],
      [{ rows: 'abc1', hidden: 'Z', released: 'a' }, 'abc1'],
    ],
  ],
  [
    'an undo brings a row back that is half gone',
    open,
    [
      [{ rows: 'bc2', hidden: 'AZ', released: 'a' }, 'Abc2 -a'],
      [{ rows: 'abc1', hidden: 'Z' }, 'abc1'],
    ],
  ],
  [
    'a row goes home without passing over the others',
    revealed,
    [
      [{ rows: 'bc1AZ', revealed: true, struck: 'a' }, 'Abc1Z'],
      [{ rows: 'bc1AZ', revealed: true, released: 'a' }, 'Abc1Z -a'],
    ],
  ],
  [
    'a row that is struck while others fold keeps its place',
    open,
    [
      [{ rows: 'bc2', hidden: 'AZ', released: 'a' }, 'Abc2 -a'],
      [{ rows: 'c3', hidden: 'ABZ', struck: 'b' }, 'ABc2 -a'],
    ],
  ],
  ['a deleted row folds at once', open, [[{ rows: 'ac1' }, 'abc1 -b']]],
  ['closed completed rows fold, opened ones are there', revealed, [[{ rows: 'abc1', hidden: 'Z' }, 'abc1Z -z']]],
  ['another view is there at once', open, [[{ rows: 'xy', viewKey: 'tomorrow', struck: 'a' }, 'xy']]],
  ['so is what changes out of view', open, [[{ rows: 'ac1', isActive: false }, 'ac1']]],
])('%s', (_, first, steps) => {
  let drawing = first;
  for (const [page, expected] of steps) {
    drawing = draw(drawing, page);
    expect(seen(drawing)).toBe(expected);
  }
  expect(seen(draw(rest(drawing), steps[steps.length - 1][0]))).toBe(textOf(rest(drawing).rows));
});

test('what others take away is gone at once', () => {
  vi.useFakeTimers();
  announceSyncArrival(new Set('b'));
  expect(seen(draw(open, { rows: 'axc1' }))).toBe('axc1');
  vi.advanceTimersByTime(3000);
});
