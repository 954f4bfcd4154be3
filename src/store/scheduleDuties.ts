import { logScheduleOptionChange } from '../db/changeLog';
import { presetUpdate, scheduleOptionToPayload } from '../db/payloads';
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
import type { RootState } from './state';

const optionIn = ({ schedule: { scheduleOptions } }: RootState, id: string) =>
  scheduleOptions.find((candidate) => candidate.id === id);

const updating = (
  write: (option: ScheduleOption, before: ScheduleOption) => Promise<unknown>,
): Duty<{ id: string }> => ({
  rights: ANYONE,
  writes({ id }, before, after) {
    const [old, option] = [optionIn(before, id), optionIn(after, id)];
    if (!old || !option) return;

    void write(option, old);
    logScheduleOptionChange('update', id, presetUpdate(option, old));
  },
  sends: 'push',
});

export const scheduleDuties = dutiesOf(schedule, {
  addScheduleOption: {
    rights: ANYONE,
    writes({ id }, _before, after) {
      const option = optionIn(after, id);
      if (!option) return;

      void addScheduleOptionToDatabase(option);
      logScheduleOptionChange('insert', id, scheduleOptionToPayload(option));
    },
    sends: 'push',
  },
  updateScheduleOption: updating(updateScheduleOptionInDatabase),
  moveScheduleOption: updating(({ id, sortKey, sortKeyUpdatedAt }) =>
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
