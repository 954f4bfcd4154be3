import type { ReactNode } from 'react';
import { Pressable, type PressableProps, type StyleProp, type ViewStyle } from 'react-native';
import Animated, { useAnimatedStyle } from 'react-native-reanimated';
import { MENU_PRESS_DIM, MENU_PRESS_SCALE, pressDimFor, pressScaleFor } from './menuPress';
import { useMenuPress } from './useMenuPress';

interface MenuPressProps extends Omit<PressableProps, 'onPress' | 'onPressIn' | 'onPressOut' | 'children'> {
  onPress(): void;
  /** The style of the part that shrinks and dims under the finger. */
  faceStyle?: StyleProp<ViewStyle>;
  pressedScale?: number;
  dim?: number;
  children?: ReactNode;
}

export function MenuPress({
  onPress,
  faceStyle,
  pressedScale = MENU_PRESS_SCALE,
  dim = MENU_PRESS_DIM,
  children,
  ...props
}: MenuPressProps) {
  const { press, handlers, reduceMotion } = useMenuPress(onPress);
  const face = useAnimatedStyle(
    () => ({
      opacity: pressDimFor(press.get(), dim),
      transform: [{ scale: pressScaleFor(press.get(), pressedScale, reduceMotion) }],
    }),
    [dim, pressedScale, reduceMotion],
  );
  return (
    <Pressable {...props} {...handlers}>
      <Animated.View style={[faceStyle, face]}>{children}</Animated.View>
    </Pressable>
  );
}
