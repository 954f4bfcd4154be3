import type { ReactNode } from 'react';
import { View, type ViewProps } from 'react-native';
import { GestureDetector, useNativeGesture, useTapGesture } from 'react-native-gesture-handler';
import type { AnyGesture } from '../ui/gestureTypes';

// The year view lies inside the home screen. The home screen's gestures must not react to touches on the year view.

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

/** Lets the year view's list scroll without folding the calendar below. A pinch may also begin on the list. */
export const useYearListGesture = (collapsePanGesture: AnyGesture, pinchGesture: AnyGesture) =>
  useNativeGesture({ block: collapsePanGesture, simultaneousWith: pinchGesture });

export const useYearCloseGesture = (tapGesture: AnyGesture) =>
  useTapGesture({ cancelsTouchesInView: false, block: tapGesture });
