import { Easing, withSequence, withTiming } from 'react-native-reanimated';

/** Draws the eye to the calendar: when a day is to be picked, and when a month was chosen in the year view. */
export const calendarPulseSequence = () =>
  withSequence(
    withTiming(1, { duration: 220, easing: Easing.out(Easing.cubic) }),
    withTiming(0, { duration: 320, easing: Easing.inOut(Easing.cubic) }),
  );
