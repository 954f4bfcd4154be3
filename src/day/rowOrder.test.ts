import { expect, test } from 'vitest';
import { compareByReminder, compareSortKey, holdFrozenOrder, type SortableRow, sortTasksByMode } from './rowOrder';

const TODAY = '2026-03-05';

const idsOf = (rows: ReadonlyArray<{ id: string }>) => rows.map(({ id }) => id).join('');

const sortAgain = (rows: SortableRow[], mode: string, previous: SortableRow[], newTaskPosition?: 'top' | 'bottom') => {
  const first = sortTasksByMode(previous, mode, [], [], { todayDate: TODAY });
  const { sortedTasksByMode, initiallyCompletedTasks } = first;
  const options = { newTaskPosition, todayDate: TODAY };
  return idsOf(sortTasksByMode(rows, mode, sortedTasksByMode, initiallyCompletedTasks, options).sortedTasksByMode);
};

test('a first sort lists pinned, open and completed rows, each zone by the mode', () => {
  const rows: SortableRow[] = [
    { id: 'd', completed: true, pinned: true, sortKey: 'a0' },
    { id: 'b', sortKey: 'a2' },
    { id: 'n', sortKey: null },
    { id: 'a', sortKey: 'a1' },
    { id: 'p', pinned: true, sortKey: 'a9' },
  ];
  const { sortedTasksByMode, initiallyCompletedTasks } = sortTasksByMode(rows, 'manual');
  expect(idsOf(sortedTasksByMode)).toBe('pabnd');
  expect(sortedTasksByMode.map(({ sortOrder }) => sortOrder)).toEqual([0, 1, 2, 3, 4]);
  expect(idsOf(initiallyCompletedTasks)).toBe('d');
});

const dated = (id: string, day: number, more?: Partial<SortableRow>): SortableRow => ({
  id,
  createdDate: `2026-03-0${day}T08:00:00.000Z`,
  ...more,
});

test.each<[string, string, SortableRow[], string]>([
  ['newest first', 'created', [dated('a', 1), dated('b', 3), dated('c', 2)], 'bca'],
  [
    'a title counts like a text',
    'alphabetical',
    [
      { id: 'b', text: 'pear' },
      { id: 'a', title: 'Apple' },
    ],
    'ab',
  ],
  [
    'rows without a reminder last, equal times newest first',
    'reminder',
    [
      dated('n', 4),
      dated('a', 1, { time: '2026-03-05T09:00:00.000Z' }),
      dated('b', 2, { time: '2026-03-05T09:00:00.000Z' }),
      dated('c', 1, { time: '2026-03-05T08:00:00.000Z' }),
    ],
    'cban',
  ],
  [
    'the longest carried first, then by key',
    'carriedMost',
    [
      { id: 'a', firstDueDate: '2026-03-03' },
      { id: 'b', firstDueDate: '2026-02-28', sortKey: 'b' },
      { id: 'c', firstDueDate: '2026-02-28', sortKey: 'a' },
    ],
    'cba',
  ],
  ['an unknown mode leaves the order', 'shuffled', [{ id: 'b' }, { id: 'a' }], 'ba'],
])('%s', (_, mode, rows, expected) => {
  expect(idsOf(sortTasksByMode(rows, mode, [], [], { todayDate: TODAY }).sortedTasksByMode)).toBe(expected);
});

test('a reminder in the service’s form counts as the instant that it names', () => {
  const nine = { id: 'nine', time: '2026-03-05 09:00:00' };
  const eight = { id: 'eight', time: '2026-03-05T08:00:00.000Z' };
  expect(compareByReminder(nine, eight)).toBeGreaterThan(0);
});

const shown: SortableRow[] = [
  { id: 'a', sortKey: 'a1' },
  { id: 'b', sortKey: 'a3' },
  { id: 'x', sortKey: 'a2', completed: true },
];

test.each<[string, SortableRow[], string, string]>([
  ['a row keeps its place when its key changes', [{ id: 'a', sortKey: 'a9' }, shown[1], shown[2]], 'abx', 'abx'],
  ['a new task', [...shown, { id: 'n', sortKey: 'a2' }], 'nabx', 'abnx'],
  [
    'a task that is done goes above those done before',
    [shown[0], { ...shown[1], completed: true }, shown[2]],
    'abx',
    'abx',
  ],
  ['a task that is reopened goes where its key says', [shown[0], shown[1], { id: 'x', sortKey: 'a2' }], 'axb', 'axb'],
  ['a reopened task without a key goes last', [shown[0], shown[1], { id: 'x' }], 'abx', 'abx'],
])('by hand: %s', (_, rows, atTop, atBottom) => {
  expect(sortAgain(rows, 'manual', shown, 'top')).toBe(atTop);
  expect(sortAgain(rows, 'manual', shown, 'bottom')).toBe(atBottom);
});

test('what is completed during a visit stays above what was completed before, whatever the mode says', () => {
  const rows = [dated('old', 4, { completed: true }), dated('a', 1), dated('b', 2)];
  const next = [rows[0], { ...rows[1], completed: true }, rows[2]];
  expect(sortAgain(next, 'created', rows)).toBe('baold');
});

test('only a missing key sorts last; text compares by code', () => {
  expect(compareSortKey('', undefined)).toBe(0);
  expect(compareSortKey(null, 'a')).toBe(1);
  expect(compareSortKey('Zz', 'a0')).toBe(-1);
});

test.each([
  ['BA', 'ABC', 'BCA'],
  ['BA', 'CAB', 'CBA'],
  ['BGA', 'AB', 'BA'],
  ['', 'AB', 'AB'],
])('frozen %s over %s gives %s', (frozen, sorted, expected) => {
  const rows = [...sorted].map((id) => ({ id }));
  expect(idsOf(holdFrozenOrder(rows, [...frozen]))).toBe(expected);
});
