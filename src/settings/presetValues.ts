import { sortKeyAtEnd } from '../db/listOrder';
import type { ScheduleOption } from '../db/records';
import { getCurrentDateTimeString } from '../lib/dates';
import { newId } from '../lib/ids';

export const DEFAULT_OFFSET = 900;
export const DEFAULT_TIME = '09:00';

const MINUTE = 60;
const HOUR = 3600;
const MINUTE_STEP = 5;

export interface Clock {
  hours: number;
  minutes: number;
}

export type PresetValues = Pick<ScheduleOption, 'text' | 'type' | 'offset' | 'time'>;

/** The record of a new preset, for the sheet to fill in. It is not stored until the user saves. */
export function newPreset(presets: readonly ScheduleOption[]): ScheduleOption {
  return {
    id: newId(),
    text: '',
    type: 'offset',
    offset: DEFAULT_OFFSET,
    time: null,
    sortKey: sortKeyAtEnd(presets),
    sortKeyUpdatedAt: getCurrentDateTimeString(),
  };
}

export const offsetClock = (offset: number): Clock => ({
  hours: Math.floor(offset / HOUR),
  minutes: Math.floor((offset % HOUR) / MINUTE),
});

/** Offsets are in seconds. They have no upper limit, but last at least a minute. */
export function stepOffset(offset: number, part: keyof Clock, by: 1 | -1): number {
  const { hours, minutes } = offsetClock(offset);
  const next =
    part === 'hours'
      ? Math.max(0, hours + by) * HOUR + minutes * MINUTE
      : hours * HOUR + Math.max(0, Math.min(59, minutes + by * MINUTE_STEP)) * MINUTE;
  return Math.max(MINUTE, next);
}

export function timeClock(time: string): Clock {
  const [hours, minutes] = (time || DEFAULT_TIME).split(':').map((part) => Number(part) || 0);
  return { hours, minutes: minutes ?? 0 };
}

export function stepTime(time: string, part: keyof Clock, by: 1 | -1): string {
  let { hours, minutes } = timeClock(time);
  if (part === 'hours') hours = Math.max(0, Math.min(23, hours + by));
  // Without `Math.max`, a step up from minute 58 would lead down to 55.
  else if (by > 0) minutes = Math.max(minutes, Math.min(55, minutes + MINUTE_STEP));
  else minutes = Math.max(0, minutes - MINUTE_STEP);
  return `${hours}:${String(minutes).padStart(2, '0')}`;
}
