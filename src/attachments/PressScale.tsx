import type { ReactNode } from 'react';
import { Pressable, type PressableProps, type StyleProp, type ViewStyle } from 'react-native';
import Animated, { useAnimatedStyle, useSharedValue, withSpring } from 'react-native-reanimated';
import { SPRING_BOUNCY, SPRING_SNAPPY } from '../ui/motion';
import { useReduceMotion } from '../ui/useReduceMotion';

export const PRESS_SCALE = 0.96;

export interface PressScaleProps {
  onPress(): void;
  /** Comes back with a swing. */
  confirm?: boolean;
  /** Of the content, which shrinks; the place that takes the press does not. */
  style?: StyleProp<ViewStyle>;
  children?: ReactNode;
  hitSlop?: PressableProps['hitSlop'];
  accessibilityLabel?: string;
  accessibilityRole?: 'button' | 'switch';
  accessibilityState?: { selected?: boolean; checked?: boolean; busy?: boolean };
}

/** Every control of the camera: it gives way a little under the finger. */
export function PressScale({
  accessibilityLabel,
  accessibilityRole = 'button',
  accessibilityState: state,
  ...props
}: PressScaleProps) {
  const reducesMotion = useReduceMotion();
  const press = useSharedValue(0);
  const scaled = useAnimatedStyle(
    () => ({ transform: [{ scale: reducesMotion ? 1 : 1 - (1 - PRESS_SCALE) * press.get() }] }),
    [reducesMotion],
  );
  return (
    <Pressable
      role={accessibilityRole}
      aria-label={accessibilityLabel}
      aria-checked={state?.checked}
      aria-busy={state?.busy}
      {...{ 'aria-pressed': state?.selected }}
      hitSlop={props.hitSlop}
      onPress={props.onPress}
      onPressIn={() => press.set(withSpring(1, SPRING_SNAPPY))}
      onPressOut={() => press.set(withSpring(0, props.confirm ? SPRING_BOUNCY : SPRING_SNAPPY))}
    >
      <Animated.View style={[props.style, scaled]}>{props.children}</Animated.View>
    </Pressable>
  );
}
