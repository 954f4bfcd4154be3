import { useEffect } from 'react';
import { Pressable, StyleSheet } from 'react-native';
import Animated, {
  cancelAnimation,
  Easing,
  useAnimatedStyle,
  useSharedValue,
  withRepeat,
  withTiming,
} from 'react-native-reanimated';
import Svg, { Path } from 'react-native-svg';
import { useSelector } from 'react-redux';
import type { RootState } from '../store/state';
import { hapticImpact } from '../ui/haptics';
import { useTheme } from '../ui/useTheme';
import { useShownSyncStatus } from './shownSyncStatus';
import { syncNow } from './syncEngine';

const GLYPH_SIZE = 15;
const TURN_MS = 900;

function SyncLight({ color }: { color: string }) {
  return (
    <Svg width={GLYPH_SIZE} height={GLYPH_SIZE} viewBox="0 0 15 15" fill="none">
      <Path
        d="M12.6 5.4A5.4 5.4 0 0 0 3 4.5M3 2v2.5h2.5M2.4 9.6a5.4 5.4 0 0 0 9.6.9M12 13v-2.5H9.5"
        stroke={color}
        strokeWidth={1.6}
        strokeLinecap="round"
        strokeLinejoin="round"
      />
    </Svg>
  );
}

function forceSync(): void {
  hapticImpact('light');
  // The light itself shows a failed sync.
  syncNow('both').catch(() => {});
}

/** The sync light in the calendar header, shown only to users with the debug menu. */
export function SyncStatusIndicator() {
  const visible = useSelector(({ auth }: RootState) => auth.isAuthenticated && auth.user?.flags?.debug_menu === true);
  return visible ? <SyncLightButton /> : null;
}

function SyncLightButton() {
  const { colors } = useTheme();
  const { state } = useShownSyncStatus();
  const turn = useSharedValue(0);

  useEffect(() => {
    if (state !== 'syncing') return;
    turn.set(0);
    turn.set(withRepeat(withTiming(360, { duration: TURN_MS, easing: Easing.linear }), -1));
    return () => {
      cancelAnimation(turn);
      turn.set(0);
    };
  }, [state, turn]);

  const motion = useAnimatedStyle(() => ({ transform: [{ rotate: `${turn.get()}deg` }] }));
  const color = { error: colors.red, syncing: colors.textDim, idle: colors.textMute }[state];
  return (
    <Pressable
      accessibilityRole="button"
      accessibilityLabel="Sync"
      onPress={forceSync}
      hitSlop={{ left: 8, right: 6 }}
      style={[styles.touch, { opacity: state === 'idle' ? 0.45 : 0.75 }]}
    >
      <Animated.View style={motion}>
        <SyncLight color={color} />
      </Animated.View>
    </Pressable>
  );
}

const styles = StyleSheet.create({
  touch: {
    width: GLYPH_SIZE,
    marginTop: -3,
    marginRight: 14,
    alignSelf: 'stretch',
    alignItems: 'center',
    justifyContent: 'center',
  },
});
