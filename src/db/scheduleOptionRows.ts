import { getCurrentDateTimeString } from '../lib/dates';
import { type Columns, changedColumns, fullRowInsert, rowUpdate } from './fullRow';
import type { UNSTAMPED } from './payloads';
import { submitWrite } from './queue';
import type { ScheduleOption } from './records';

const ownColumns = (option: ScheduleOption): Columns<(typeof UNSTAMPED.schedule_option)[number]> => ({
  text: option.text,
  type: option.type,
  offset: option.offset ?? null,
  time: option.time ?? null,
});

export async function addScheduleOptionToDatabase(option: ScheduleOption): Promise<void> {
  const columns: Columns<Exclude<keyof ScheduleOption, 'deletedAt'>> = {
    id: option.id,
    ...ownColumns(option),
    sortKey: option.sortKey ?? null,
    sortKeyUpdatedAt: option.sortKeyUpdatedAt ?? null,
  };
  await submitWrite(...fullRowInsert('schedule_options', columns));
}

/** Writes the preset without its sort key, or only the fields that differ from `before` if it is given. */
export async function updateScheduleOptionInDatabase(option: ScheduleOption, before?: ScheduleOption): Promise<void> {
  const all = ownColumns(option);
  const columns = before ? changedColumns(all, ownColumns(before)) : all;
  if (Object.keys(columns).length) await submitWrite(...rowUpdate('schedule_options', option.id, columns));
}

export async function removeScheduleOptionFromDatabase(id: string): Promise<void> {
  await submitWrite('UPDATE schedule_options SET deletedAt = ? WHERE id = ?', [getCurrentDateTimeString(), id]);
}

export async function DBUpdateScheduleOptionSortKey(id: string, sortKey: string, stamp: string): Promise<void> {
  await submitWrite('UPDATE schedule_options SET sortKey = ?, sortKeyUpdatedAt = ? WHERE id = ?', [sortKey, stamp, id]);
}
