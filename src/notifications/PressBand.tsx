import type { ReactNode } from 'react';
import { type AccessibilityState, Pressable, StyleSheet } from 'react-native';
import Animated, { useAnimatedStyle, useSharedValue, withSpring } from 'react-native-reanimated';
import type { Theme } from '../ui/colorThemes';
import { SPRING_SNAPPY } from '../ui/motion';
import { SETTINGS_CARD } from '../ui/settingsParts';

const PRESS_SCALE = 0.98;
const PRESS_SPRING = { ...SPRING_SNAPPY, overshootClamping: true };

export interface PressBandProps {
  theme: Theme;
  reduceMotion: boolean;
  onPress(): void;
  rounded: boolean;
  a11yLabel: string;
  a11yHint?: string;
  a11yState?: AccessibilityState;
  children: ReactNode;
}

/** A button as wide as the list. It is highlighted while it is pressed. */
export function PressBand(props: PressBandProps) {
  const { theme, reduceMotion, onPress, rounded, a11yLabel, a11yHint, a11yState, children } = props;
  const pressed = useSharedValue(0);
  const band = useAnimatedStyle(() => ({ opacity: pressed.get() }));
  const content = useAnimatedStyle(
    () => ({ transform: [{ scale: reduceMotion ? 1 : 1 - (1 - PRESS_SCALE) * pressed.get() }] }),
    [reduceMotion],
  );
  return (
    <Pressable
      role="button"
      aria-label={a11yLabel}
      accessibilityHint={a11yHint}
      aria-expanded={a11yState?.expanded}
      onPress={onPress}
      onPressIn={() => pressed.set(withSpring(1, PRESS_SPRING))}
      onPressOut={() => pressed.set(withSpring(0, PRESS_SPRING))}
    >
      <Animated.View
        style={[
          StyleSheet.absoluteFill,
          styles.band,
          rounded && styles.rounded,
          { backgroundColor: theme.colors.highlight },
          band,
        ]}
      />
      <Animated.View style={content}>{children}</Animated.View>
    </Pressable>
  );
}

const styles = StyleSheet.create({
  band: { pointerEvents: 'none' },
  rounded: { borderRadius: SETTINGS_CARD.RADIUS },
});
