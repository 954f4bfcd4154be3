import { useEffect, useState } from 'react';
import { StyleSheet } from 'react-native';
import Animated, {
  type SharedValue,
  useAnimatedStyle,
  useSharedValue,
  withSpring,
  withTiming,
} from 'react-native-reanimated';
import { clamp } from '../lib/rubberBand';
import { onColorFor } from '../ui/colorContrast';
import { SHORT_FADE, SPRING_BOUNCY, SPRING_SNAPPY } from '../ui/motion';
import { mono } from '../ui/typography';
import { useReduceMotion } from '../ui/useReduceMotion';

/** The bell shows greater counts as "9+". */
const BELL_COUNT_CAP = 9;
const HIDDEN_SCALE = 0.4;

export type Badge = 'none' | 'count' | 'dot';

export interface BellState {
  /** Whether there is a bell at all: only for signed-in users. */
  bell: boolean;
  badge: Badge;
  count: number;
}

interface Waiting {
  signedIn: boolean;
  unreadCount: number;
  pendingInvites: number;
}

/** The number of unread notifications takes precedence over the dot for invitations. */
export function bellState({ signedIn, unreadCount, pendingInvites }: Waiting): BellState {
  if (!signedIn) return { bell: false, badge: 'none', count: 0 };
  if (unreadCount > 0) return { bell: true, badge: 'count', count: unreadCount };
  return { bell: true, badge: pendingInvites > 0 ? 'dot' : 'none', count: 0 };
}

export function bellWaiting(waiting: Waiting): boolean {
  return bellState(waiting).badge !== 'none';
}

export function formatBellCount(count: number): string {
  return count > BELL_COUNT_CAP ? `${BELL_COUNT_CAP}+` : String(count);
}

function useShown(isShown: boolean, reduceMotion: boolean): SharedValue<number> {
  const shown = useSharedValue(isShown ? 1 : 0);
  useEffect(() => {
    const target = isShown ? 1 : 0;
    const spring = isShown ? SPRING_BOUNCY : { ...SPRING_SNAPPY, overshootClamping: true };
    shown.set(reduceMotion ? withTiming(target, SHORT_FADE) : withSpring(target, spring));
  }, [isShown, reduceMotion, shown]);
  return shown;
}

function usePop(isShown: boolean) {
  const reduceMotion = useReduceMotion();
  const shown = useShown(isShown, reduceMotion);
  return useAnimatedStyle(() => ({
    opacity: clamp(shown.get(), 0, 1),
    transform: [{ scale: reduceMotion ? 1 : HIDDEN_SCALE + (1 - HIDDEN_SCALE) * shown.get() }],
  }));
}

interface BellBadgeProps {
  badge: Badge;
  count: number;
  fill: string;
}

/** The badge over the bell's icon: a count or a dot. The count keeps its last number while it fades out. */
export function BellBadge({ badge, count, fill }: BellBadgeProps) {
  const [shownCount, setShownCount] = useState(count || 1);
  if (count > 0 && count !== shownCount) setShownCount(count);
  const disc = usePop(badge === 'count');
  const dot = usePop(badge === 'dot');
  return (
    <>
      <Animated.View style={[styles.disc, { backgroundColor: fill }, disc]} pointerEvents="none">
        <Animated.Text numberOfLines={1} allowFontScaling={false} style={[styles.count, { color: onColorFor(fill) }]}>
          {formatBellCount(shownCount)}
        </Animated.Text>
      </Animated.View>
      <Animated.View style={[styles.dot, { backgroundColor: fill }, dot]} pointerEvents="none" />
    </>
  );
}

const styles = StyleSheet.create({
  disc: {
    position: 'absolute',
    top: '50%',
    marginTop: -17,
    right: -7,
    height: 14,
    minWidth: 14,
    borderRadius: 7,
    paddingHorizontal: 3,
    alignItems: 'center',
    justifyContent: 'center',
  },
  count: mono(9, '600'),
  dot: { position: 'absolute', top: '50%', marginTop: -13, right: -2, width: 8, height: 8, borderRadius: 4 },
});
