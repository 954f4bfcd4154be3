import { useEffect } from 'react';
import { Pressable, StyleSheet, View } from 'react-native';
import Animated, { Easing, useAnimatedStyle, useSharedValue, withTiming } from 'react-native-reanimated';
import type { MenuSurfaceTokens } from '../ui/sessionSurfaces';
import { TOGGLE } from '../ui/settingsParts';

const KNOB_TRAVEL = TOGGLE.TRACK_WIDTH - TOGGLE.KNOB_SIZE - 2 * TOGGLE.KNOB_INSET;
const KNOB_OFF_SCALE = 0.7;
const TIMING = { duration: 150, easing: Easing.out(Easing.quad) };

interface MenuSwitchProps extends Pick<MenuSurfaceTokens, 'inkMuted' | 'accent' | 'onAccent'> {
  value: boolean;
  onValueChange(value: boolean): void;
  accessibilityLabel: string;
}

/** A switch that is an outline with a small knob while off, and filled with a large knob while on. */
export function MenuSwitch({ value, onValueChange, inkMuted, accent, onAccent, accessibilityLabel }: MenuSwitchProps) {
  const progress = useSharedValue(value ? 1 : 0);
  useEffect(() => progress.set(withTiming(value ? 1 : 0, TIMING)), [value, progress]);

  const on = useAnimatedStyle(() => ({ opacity: progress.get() }));
  const knob = useAnimatedStyle(() => ({
    transform: [
      { translateX: progress.get() * KNOB_TRAVEL },
      { scale: KNOB_OFF_SCALE + (1 - KNOB_OFF_SCALE) * progress.get() },
    ],
  }));
  return (
    <Pressable
      role="switch"
      aria-label={accessibilityLabel}
      aria-checked={value}
      hitSlop={8}
      style={styles.track}
      onPress={() => onValueChange(!value)}
    >
      <View style={[StyleSheet.absoluteFill, styles.capsule, { borderColor: inkMuted }]} />
      <Animated.View
        style={[StyleSheet.absoluteFill, styles.capsule, { backgroundColor: accent, borderColor: onAccent }, on]}
      />
      <Animated.View style={[styles.knob, { backgroundColor: inkMuted }, knob]}>
        <Animated.View style={[StyleSheet.absoluteFill, styles.knobFill, { backgroundColor: onAccent }, on]} />
      </Animated.View>
    </Pressable>
  );
}

const styles = StyleSheet.create({
  track: {
    width: TOGGLE.TRACK_WIDTH,
    height: TOGGLE.TRACK_HEIGHT,
    paddingHorizontal: TOGGLE.KNOB_INSET,
    justifyContent: 'center',
  },
  capsule: { borderRadius: TOGGLE.TRACK_HEIGHT / 2, borderWidth: 1.5 },
  knob: { width: TOGGLE.KNOB_SIZE, height: TOGGLE.KNOB_SIZE, borderRadius: TOGGLE.KNOB_SIZE / 2 },
  knobFill: { borderRadius: TOGGLE.KNOB_SIZE / 2 },
});
