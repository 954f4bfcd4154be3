import { logScheduleOptionChange } from '../db/changeLog';
import { scheduleOptionToPayload } from '../db/payloads';
import type { ScheduleOption } from '../db/records';
import {
  addScheduleOptionToDatabase,
  DBUpdateScheduleOptionSortKey,
  removeScheduleOptionFromDatabase,
  updateScheduleOptionInDatabase,
} from '../db/scheduleOptionRows';
import { type Duty, dutiesOf, MEMORY_ONLY } from './duties';
import { ANYONE } from './rights';
import { schedule } from './scheduleSlice';

const writing = (
  write: (option: ScheduleOption) => Promise<unknown>,
  operation: 'insert' | 'update' = 'update',
): Duty<{ id: string }> => ({
  rights: ANYONE,
  writes({ id }, _before, after) {
    const option = after.schedule.scheduleOptions.find((candidate) => candidate.id === id);
    if (!option) return;

    void write(option);
    logScheduleOptionChange(operation, option.id, scheduleOptionToPayload(option));
  },
  sends: 'push',
});

export const scheduleDuties = dutiesOf(schedule, {
  addScheduleOption: writing(addScheduleOptionToDatabase, 'insert'),
  updateScheduleOption: writing(updateScheduleOptionInDatabase),
  moveScheduleOption: writing(({ id, sortKey, sortKeyUpdatedAt }) =>
    DBUpdateScheduleOptionSortKey(id, sortKey!, sortKeyUpdatedAt!),
  ),
  deleteScheduleOption: {
    rights: ANYONE,
    writes(id) {
      void removeScheduleOptionFromDatabase(id);
      logScheduleOptionChange('delete', id, null);
    },
    sends: 'push',
  },
  setScheduleOptions: MEMORY_ONLY,
});
