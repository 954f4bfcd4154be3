import { View } from 'react-native';
import { device } from '../platform/device';
import type { NativeYearViewProps } from '../platform/nativeYearView';

let isAvailable: boolean | undefined;

/** Whether this device draws years. Asked once; without it the month's name is no button and a pinch does nothing. */
export function yearViewAvailable(): boolean {
  isAvailable ??= !!device().yearView;
  return isAvailable;
}

interface YearViewProps extends Omit<NativeYearViewProps, 'todayTimestamp' | 'onMonthPress'> {
  /** The present moment when left out. */
  todayDate?: Date;
  onMonthPress?(month: number, year: number, pageX: number, pageY: number): void;
}

/** A year as the device draws it, or as much empty room. */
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
