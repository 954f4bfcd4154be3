import type { ChangeLogRow, SyncMeta } from '../db/records';

// Formats sync state, unsent changes and counters as texts for the debug page.

export const OUTBOX_ROWS = 200;
const OLDEST_SHOWN = 3;

export function syncStateText(meta: SyncMeta | null, unsynced: number): string {
  const fields = {
    cursor: meta?.lastSyncedCursor ?? '(none)',
    unsynced,
    initialUpload: meta ? !!meta.initialUploadCompleted : '(n/a)',
    clientId: meta?.clientId || '(none)',
  };
  return Object.entries(fields)
    .map(([name, value]) => `${name}=${value}`)
    .join(' · ');
}

export function outboxText(rows: readonly ChangeLogRow[]): string {
  if (!rows.length) return 'Outbox empty — everything is pushed.';
  const counts = new Map<string, number>();
  const kindOf = ({ entityType, operation }: ChangeLogRow) => `${entityType}/${operation}`;
  for (const row of rows) counts.set(kindOf(row), (counts.get(kindOf(row)) ?? 0) + 1);
  // Groups of equal size keep the order in which they first occur.
  const groups = [...counts].sort(([, a], [, b]) => b - a).map(([kind, count]) => `${kind}×${count}`);
  return [
    `${rows.length} unsynced (showing ≤${OUTBOX_ROWS})`,
    groups.join(', '),
    'oldest:',
    ...rows.slice(0, OLDEST_SHOWN).map((row) => `#${row.id} ${kindOf(row)} ${row.entityId}`),
    'The full rows are in the development console.',
  ].join('\n');
}

export interface DayCounter {
  dateString: string;
  name: string;
  value: number;
}

export function countersText(counters: readonly DayCounter[], today: string): string {
  if (!counters.length) return 'No telemetry counters yet. Create/complete a task, then re-read.';
  return [
    `${counters.length} counter bucket(s)  (• = today, drains tomorrow)`,
    ...counters.map(
      ({ dateString, name, value }) => `${dateString === today ? '•' : ' '} ${dateString}  ${name} = ${value}`,
    ),
  ].join('\n');
}

export function movedForwardText(tasks: number, notes: number, bookmarks: number): string {
  const end = tasks + notes + bookmarks ? ' Push to sync.' : ' (Nothing was dated before today.)';
  return `Carried ${tasks} task(s), ${notes} note(s), ${bookmarks} bookmark(s) to today.${end}`;
}
