import { getCurrentDateTimeString } from '../lib/dates';
import { submitWrite } from './queue';
import type { ScheduleOption } from './records';

export async function addScheduleOptionToDatabase(option: ScheduleOption): Promise<void> {
  await submitWrite(
    'INSERT INTO schedule_options (id, text, type, offset, time, sortKey, sortKeyUpdatedAt) VALUES (?, ?, ?, ?, ?, ?, ?)',
    [
      option.id,
      option.text,
      option.type,
      option.offset ?? null,
      option.time ?? null,
      option.sortKey ?? null,
      option.sortKeyUpdatedAt ?? null,
    ],
  );
}

/** Leaves the sort key alone. */
export async function updateScheduleOptionInDatabase(option: ScheduleOption): Promise<void> {
  await submitWrite('UPDATE schedule_options SET text = ?, type = ?, offset = ?, time = ? WHERE id = ?', [
    option.text,
    option.type,
    option.offset ?? null,
    option.time ?? null,
    option.id,
  ]);
}

export async function removeScheduleOptionFromDatabase(id: string): Promise<void> {
  await submitWrite('UPDATE schedule_options SET deletedAt = ? WHERE id = ?', [getCurrentDateTimeString(), id]);
}

export async function DBUpdateScheduleOptionSortKey(id: string, sortKey: string, stamp: string): Promise<void> {
  await submitWrite('UPDATE schedule_options SET sortKey = ?, sortKeyUpdatedAt = ? WHERE id = ?', [sortKey, stamp, id]);
}
