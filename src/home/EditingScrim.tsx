import { Pressable, StyleSheet } from 'react-native';
import { GestureDetector } from 'react-native-gesture-handler';
import Animated, { type SharedValue, useAnimatedStyle } from 'react-native-reanimated';
import { clamp } from '../lib/rubberBand';
import type { AnyGesture } from '../ui/gestureTypes';
import { LAYER } from '../ui/layers';
import { sessionLive, sessionMotion } from '../ui/sessionMotion';
import { actionMenuHeightSV, sheetDragSV, sheetLoweredSV } from '../ui/uiSharedValues';
import { useTheme } from '../ui/useTheme';
import { dismissSession } from './endHomeSession';

interface EditingScrimProps {
  opacitySV: SharedValue<number>;
  gesture: AnyGesture;
}

/**
 * Darkens the screen during a writing session, while something is written or edited. A tap on the dark area ends the
 * session.
 */
export function EditingScrim({ opacitySV, gesture }: EditingScrimProps) {
  const { colors, dark } = useTheme();
  const motion = useAnimatedStyle(() => {
    const dragged = clamp((sheetDragSV.get() - sheetLoweredSV.get()) / (actionMenuHeightSV.get() || 1), 0, 1);
    return {
      opacity: opacitySV.get() * (1 - 0.6 * dragged),
      pointerEvents: sessionLive(sessionMotion) ? 'auto' : 'none',
    };
  });
  return (
    <GestureDetector gesture={gesture}>
      <Animated.View
        style={[
          StyleSheet.absoluteFill,
          styles.scrim,
          { backgroundColor: dark ? colors.background : '#000000' },
          motion,
        ]}
        aria-hidden
      >
        <Pressable style={StyleSheet.absoluteFill} onPress={dismissSession} focusable={false} />
      </Animated.View>
    </GestureDetector>
  );
}

const styles = StyleSheet.create({ scrim: { zIndex: LAYER.scrim } });
