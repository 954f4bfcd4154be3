import { useTapGesture } from 'react-native-gesture-handler';
import { scheduleOnRN } from 'react-native-worklets';
import { TAP_MAX_MS, TAP_MAX_TRAVEL } from '../daylist/rowMetrics';
import type { AnyGesture } from '../ui/gestureTypes';

/** A short tap on a strip beside what it holds ends the session, as one outside does. */
export function useStripDismissTap(tapGesture: AnyGesture, onDismissTap: () => void) {
  return useTapGesture({
    maxDuration: TAP_MAX_MS,
    maxDistance: TAP_MAX_TRAVEL,
    cancelsTouchesInView: false,
    block: tapGesture,
    onActivate: () => scheduleOnRN(onDismissTap),
  });
}
