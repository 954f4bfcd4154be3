import { useMemo } from 'react';
import { device } from '../platform/device';
import type { WheelColumn } from '../platform/wheel';
import { hapticSelection } from '../ui/haptics';
import type { MenuSurfaceTokens } from '../ui/sessionSurfaces';
import { getTimeParts, to24Hour } from '../ui/timeOfDay';
import { buildValues } from './wheelGeometry';

export const TIME_WHEEL_ROW_HEIGHT = 34;
const TIME_WHEEL_ROWS = 3;

const DIGIT_SIZE = 24;
const PERIOD_SIZE = 20;
const PERIODS = ['am', 'pm'];
const HOURS_24 = buildValues(0, 23);
const HOURS_12 = buildValues(1, 12);
const MINUTES = buildValues(0, 59);
const periodLabel = (period: string) => period.toUpperCase();
const pad2 = (value: number) => String(value).padStart(2, '0');
const MINUTE_ROWS = MINUTES.map(pad2);

type Part = 'hour' | 'minute' | 'period';

/** Sets the hour, the minute or AM/PM of a date to the value in row `index` of the wheel's column. */
export function withPickedPart(value: Date, part: Part, index: number, force24?: boolean): Date {
  const { hour, period, is24 } = getTimeParts(value, force24);
  const date = new Date(value);
  date.setSeconds(0, 0);
  if (part === 'minute') date.setMinutes(MINUTES[index]);
  else if (part === 'hour') date.setHours(to24Hour((is24 ? HOURS_24 : HOURS_12)[index], period));
  else date.setHours(to24Hour(hour, PERIODS[index]));
  return date;
}

function columnsFor(value: Date, force24?: boolean): WheelColumn[] {
  const { hour, minute, period, is24 } = getTimeParts(value, force24);
  const hours = is24 ? HOURS_24 : HOURS_12;
  const columns: WheelColumn[] = [
    {
      key: 'hour',
      rows: hours.map(is24 ? pad2 : String),
      index: hours.indexOf(hour),
      width: 42,
      fontSize: DIGIT_SIZE,
      label: 'Hour',
      valueText: String(hour),
    },
    {
      key: 'minute',
      rows: MINUTE_ROWS,
      index: minute,
      width: 42,
      fontSize: DIGIT_SIZE,
      gap: 18,
      separator: ':',
      label: 'Minute',
      valueText: pad2(minute),
    },
  ];
  if (period)
    columns.push({
      key: 'period',
      rows: PERIODS.map(periodLabel),
      index: PERIODS.indexOf(period),
      width: 46,
      fontSize: PERIOD_SIZE,
      gap: 12,
      label: 'AM or PM',
      valueText: periodLabel(period),
    });
  return columns;
}

interface TimeWheelProps extends Pick<MenuSurfaceTokens, 'ink'> {
  value: Date;
  onChange(date: Date): void;
  bandColor: string;
  /** Whether the band behind the middle row is highlighted. */
  active?: boolean;
  activeInk: string;
  activeFill: string;
  /** Overrides the device's choice of a 12-hour or 24-hour clock. */
  force24?: boolean;
  visibleRows?: number;
  /** The wheel's height, if it should be lower than its visible rows and cut off the outer ones. */
  height?: number;
  /** Draws the band behind the middle row rounder, and wider than the columns. */
  chip?: boolean;
}

/** A controlled component: it reports each pick, but keeps to the time of `value` until that changes. */
export function TimeWheel({
  value,
  onChange,
  active = false,
  force24,
  visibleRows = TIME_WHEEL_ROWS,
  chip = false,
  ...look
}: TimeWheelProps) {
  const columns = useMemo(() => columnsFor(value, force24), [value, force24]);
  const { wheel: Wheel } = device();
  if (!Wheel) return null;
  return (
    <Wheel
      {...look}
      columns={columns}
      rowHeight={TIME_WHEEL_ROW_HEIGHT}
      visibleRows={visibleRows}
      bandRadius={chip ? 14 : 10}
      bandPadding={chip ? 12 : 0}
      active={active}
      onRowPassed={hapticSelection}
      onPick={(column, index) => onChange(withPickedPart(value, column as Part, index, force24))}
    />
  );
}
