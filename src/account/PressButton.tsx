import type { ReactNode } from 'react';
import { Pressable, type StyleProp, type ViewStyle } from 'react-native';
import Animated, { useAnimatedStyle, useSharedValue, withSpring, withTiming } from 'react-native-reanimated';
import { SHORT_FADE, SPRING_BOUNCY, SPRING_SNAPPY } from '../ui/motion';
import { useReduceMotion } from '../ui/useReduceMotion';

const PRESS_SCALE = 0.96;

interface PressButtonProps {
  onPress(): void;
  /** Marks the screen's main button, which bounces when it is released. */
  confirm?: boolean;
  style?: StyleProp<ViewStyle>;
  accessibilityLabel?: string;
  busy?: boolean;
  children: ReactNode;
}

/** A button that shrinks under the finger. It is never disabled: callers must guard against repeated presses. */
export function PressButton({ onPress, confirm = false, style, accessibilityLabel, busy, children }: PressButtonProps) {
  const reduceMotion = useReduceMotion();
  const press = useSharedValue(0);
  const moveTo = (target: 0 | 1) => {
    const spring = confirm && target === 0 ? SPRING_BOUNCY : SPRING_SNAPPY;
    press.set(reduceMotion ? withTiming(target, SHORT_FADE) : withSpring(target, spring));
  };
  const pressed = useAnimatedStyle(() =>
    reduceMotion
      ? { opacity: 1 - 0.3 * press.get(), transform: [{ scale: 1 }] }
      : { opacity: 1, transform: [{ scale: 1 - (1 - PRESS_SCALE) * press.get() }] },
  );
  return (
    <Pressable
      onPress={onPress}
      onPressIn={() => moveTo(1)}
      onPressOut={() => moveTo(0)}
      role="button"
      aria-label={accessibilityLabel}
      aria-busy={busy}
    >
      <Animated.View style={[style, pressed]}>{children}</Animated.View>
    </Pressable>
  );
}
