import type { ReactNode } from 'react';
import { View, type ViewProps } from 'react-native';
import { GestureDetector, useNativeGesture, useTapGesture } from 'react-native-gesture-handler';
import type { AnyGesture } from '../ui/gestureTypes';

// The year view lies inside the home screen, whose gestures must not react to touches on it.

interface YearTouchProps extends ViewProps {
  gesture: AnyGesture;
  children: ReactNode;
}

export function YearTouch({ gesture, children, ...view }: YearTouchProps) {
  return (
    <GestureDetector gesture={gesture} touchAction="pan-y">
      <View {...view}>{children}</View>
    </GestureDetector>
  );
}

/** Lets the list scroll without folding the calendar below. A pinch may begin on it as well. */
export const useYearListGesture = (collapsePanGesture: AnyGesture, pinchGesture: AnyGesture) =>
  useNativeGesture({ block: collapsePanGesture, simultaneousWith: pinchGesture });

export const useYearCloseGesture = (tapGesture: AnyGesture) =>
  useTapGesture({ cancelsTouchesInView: false, block: tapGesture });
