import { Easing, withSequence, withTiming } from 'react-native-reanimated';

const CALENDAR_PULSE_UP_MS = 220;
const CALENDAR_PULSE_DOWN_MS = 320;

/** Makes the calendar pulse once, when a day is to be picked or a month was chosen in the year view. */
export const calendarPulseSequence = () =>
  withSequence(
    withTiming(1, { duration: CALENDAR_PULSE_UP_MS, easing: Easing.out(Easing.cubic) }),
    withTiming(0, { duration: CALENDAR_PULSE_DOWN_MS, easing: Easing.inOut(Easing.cubic) }),
  );
