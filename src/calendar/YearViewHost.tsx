import { View } from 'react-native';
import { device } from '../platform/device';
import type { NativeYearViewProps } from '../platform/nativeYearView';

let isAvailable: boolean | undefined;

/** Whether this device has a year view. Without one, the month's name is not a button and a pinch does nothing. */
export function yearViewAvailable(): boolean {
  isAvailable ??= !!device().yearView;
  return isAvailable;
}

interface YearViewProps extends Omit<NativeYearViewProps, 'todayTimestamp' | 'onMonthPress'> {
  /** Defaults to now. */
  todayDate?: Date;
  onMonthPress?(month: number, year: number, pageX: number, pageY: number): void;
}

/** One year, drawn by the device; just empty space if it has no year view. */
export function YearView({ todayDate = new Date(), onMonthPress, ...props }: YearViewProps) {
  const { yearView: NativeYearView } = device();
  if (!NativeYearView) return <View style={props.style} />;
  return (
    <NativeYearView
      {...props}
      todayTimestamp={todayDate.getTime()}
      onMonthPress={({ month, year, pageX, pageY }) => onMonthPress?.(month, year, pageX, pageY)}
    />
  );
}
