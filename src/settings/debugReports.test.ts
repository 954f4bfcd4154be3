import { expect, test } from 'vitest';
import type { ChangeLogRow } from '../db/records';
import { countersText, movedForwardText, outboxText, syncStateText } from './debugReports';

const row = (id: number, entityType: string, operation: string) =>
  ({ id, entityType, operation, entityId: `e${id}` }) as ChangeLogRow;

test('the outbox is told by its largest groups and its oldest rows', () => {
  const rows = [row(4, 'list', 'update'), row(5, 'task', 'insert'), row(6, 'task', 'insert'), row(7, 'note', 'delete')];
  expect(outboxText(rows).split('\n').slice(0, 6)).toEqual([
    '4 unsynced (showing ≤200)',
    'task/insert×2, list/update×1, note/delete×1',
    'oldest:',
    '#4 list/update e4',
    '#5 task/insert e5',
    '#6 task/insert e6',
  ]);
});

test('a phone that never synced has nothing to tell', () => {
  expect(syncStateText(null, 2)).toBe('cursor=(none) · unsynced=2 · initialUpload=(n/a) · clientId=(none)');
});

test('today’s counters are marked', () => {
  const counters = [
    { dateString: '2026-12-22', name: 'task.create', value: 3 },
    { dateString: '2026-12-23', name: 'task.create', value: 1 },
  ];
  expect(countersText(counters, '2026-12-23').split('\n').slice(1)).toEqual([
    '  2026-12-22  task.create = 3',
    '• 2026-12-23  task.create = 1',
  ]);
});

test('a move of nothing says so', () => {
  expect(movedForwardText(0, 0, 0)).toMatch(/to today\. \(Nothing was dated before today\.\)$/);
  expect(movedForwardText(0, 1, 0)).toMatch(/to today\. Push to sync\.$/);
});
