import { logScheduleOptionChange } from '../db/changeLog';
import { scheduleOptionToPayload } from '../db/payloads';
import type { ScheduleOption } from '../db/records';
import {
  addScheduleOptionToDatabase,
  DBUpdateScheduleOptionSortKey,
  removeScheduleOptionFromDatabase,
  updateScheduleOptionInDatabase,
} from '../db/scheduleOptionRows';
import type { Plan, Plans } from './plans';
import { addScheduleOption, deleteScheduleOption, moveScheduleOption, updateScheduleOption } from './scheduleSlice';

const writing =
  (write: (option: ScheduleOption) => Promise<unknown>, operation: 'insert' | 'update' = 'update'): Plan =>
  ({ id }: { id: string }, _before, after) => {
    const option = after.schedule.scheduleOptions.find((candidate) => candidate.id === id);
    if (!option) return;

    void write(option);
    logScheduleOptionChange(operation, option.id, scheduleOptionToPayload(option));
  };

export const schedulePlans: Plans = {
  [addScheduleOption.type]: writing(addScheduleOptionToDatabase, 'insert'),
  [updateScheduleOption.type]: writing(updateScheduleOptionInDatabase),
  [moveScheduleOption.type]: writing(({ id, sortKey, sortKeyUpdatedAt }) =>
    DBUpdateScheduleOptionSortKey(id, sortKey!, sortKeyUpdatedAt!),
  ),
  [deleteScheduleOption.type]: (id: string) => {
    void removeScheduleOptionFromDatabase(id);
    logScheduleOptionChange('delete', id, null);
  },
};
