import type { ReactNode } from 'react';
import { Pressable, type PressableProps, type StyleProp, type ViewStyle } from 'react-native';
import Animated from 'react-native-reanimated';
import { SPRING_BOUNCY, SPRING_SNAPPY } from '../ui/motion';
import { PRESS_SCALE, usePressShrink } from '../ui/pressShrink';

export interface PressScaleProps {
  onPress(): void;
  /** Whether the control bounces back when released. Otherwise it returns quickly, with hardly any bounce. */
  confirm?: boolean;
  /** Style of the content, which shrinks during a press. The touch area keeps its size. */
  style?: StyleProp<ViewStyle>;
  children?: ReactNode;
  hitSlop?: PressableProps['hitSlop'];
  accessibilityLabel?: string;
  accessibilityRole?: 'button' | 'switch';
  accessibilityState?: { selected?: boolean; checked?: boolean; busy?: boolean };
}

/** The base of every camera control. Its content shrinks a little while pressed. */
export function PressScale({
  accessibilityLabel,
  accessibilityRole = 'button',
  accessibilityState: state,
  ...props
}: PressScaleProps) {
  const { shrink, ...press } = usePressShrink(PRESS_SCALE, props.confirm ? SPRING_BOUNCY : SPRING_SNAPPY);
  return (
    <Pressable
      role={accessibilityRole}
      aria-label={accessibilityLabel}
      aria-checked={state?.checked}
      aria-busy={state?.busy}
      {...{ 'aria-pressed': state?.selected }}
      hitSlop={props.hitSlop}
      onPress={props.onPress}
      {...press}
    >
      <Animated.View style={[props.style, shrink]}>{props.children}</Animated.View>
    </Pressable>
  );
}
