import { useTapGesture } from 'react-native-gesture-handler';
import { scheduleOnRN } from 'react-native-worklets';
import { TAP_MAX_MS, TAP_MAX_TRAVEL } from '../daylist/rowMetrics';
import type { AnyGesture } from '../ui/gestureTypes';

/** Ends the writing session after a short tap on the empty part of a strip, as a tap outside the composer does. */
export function useStripDismissTap(tapGesture: AnyGesture, onDismissTap: () => void) {
  return useTapGesture({
    maxDuration: TAP_MAX_MS,
    maxDistance: TAP_MAX_TRAVEL,
    cancelsTouchesInView: false,
    block: tapGesture,
    onActivate: () => scheduleOnRN(onDismissTap),
  });
}
