import { useEffect, useRef, useState } from 'react';
import { StyleSheet } from 'react-native';
import Animated, { Easing, useAnimatedStyle, useSharedValue, withSpring, withTiming } from 'react-native-reanimated';
import { clamp } from '../lib/rubberBand';
import { onColorFor } from '../ui/colorContrast';
import { SPRING_BOUNCY } from '../ui/motion';
import { FONTS, TABULAR } from '../ui/typography';

const PILL_COUNT_CAP = 99;

const DOT = { size: 6, radius: 3, after: 8, inside: 0 };
const DISC = { size: 16, radius: 8, after: 7, inside: 4 };
const WIDEST_DISC = 48;
/** The number begins to show once the dot has grown this far towards a disc, 0 to 1. */
const NUMBER_FADE_START = 0.55;
const SHRINK = { duration: 170, easing: Easing.in(Easing.cubic) };

export function formatPillCount(count: number): string {
  return count > PILL_COUNT_CAP ? `${PILL_COUNT_CAP}+` : String(count);
}

function shapeAt(growth: number) {
  'worklet';
  const grown = clamp(growth, 0, 1);
  const between = (dot: number, disc: number) => dot + (disc - dot) * grown;
  const size = between(DOT.size, DISC.size);
  const inside = between(DOT.inside, DISC.inside);
  return {
    minWidth: size,
    // While the disc shrinks, its number is still fading out. Without a limit, the number would keep the disc wide.
    maxWidth: between(DOT.size, WIDEST_DISC),
    height: size,
    borderRadius: between(DOT.radius, DISC.radius),
    marginRight: between(DOT.after, DISC.after),
    // Not `paddingHorizontal`, which an animated style does not change after the first render.
    paddingLeft: inside,
    paddingRight: inside,
  };
}

/** The number's scale follows the spring's overshoot, so that it pops together with the disc. */
function numberAt(growth: number) {
  'worklet';
  return {
    opacity: clamp((growth - NUMBER_FADE_START) / (1 - NUMBER_FADE_START), 0, 1),
    transform: [{ scale: 0.4 + 0.6 * Math.max(growth, 0) }],
  };
}

interface PillCountDotProps {
  color: string;
  count: number;
  /** Whether the pill is beyond the end of the bar: the dot then changes its size without animation. */
  isOutOfSight?(): boolean;
}

/** A pill's colour dot. While there are open tasks, it is a larger disc that shows their number. */
export function PillCountDot({ color, count, isOutOfSight }: PillCountDotProps) {
  const isGrown = count > 0;
  const growth = useSharedValue(isGrown ? 1 : 0);
  const wasGrown = useRef(isGrown);
  /** The last number above 0. It stays readable while the disc shrinks back to a dot. */
  const [lastCount, setLastCount] = useState(count);
  if (isGrown && lastCount !== count) setLastCount(count);

  useEffect(() => {
    if (wasGrown.current === isGrown) return;
    wasGrown.current = isGrown;
    if (isOutOfSight?.()) growth.set(isGrown ? 1 : 0);
    else growth.set(isGrown ? withSpring(1, SPRING_BOUNCY) : withTiming(0, SHRINK));
  }, [isGrown, growth, isOutOfSight]);

  const shape = useAnimatedStyle(() => shapeAt(growth.get()));
  const number = useAnimatedStyle(() => numberAt(growth.get()));
  return (
    <Animated.View style={[styles.dot, { backgroundColor: color }, shape]} aria-hidden={!isGrown}>
      {lastCount > 0 && (
        <Animated.Text
          style={[styles.number, { color: onColorFor(color) }, number]}
          numberOfLines={1}
          allowFontScaling={false}
        >
          {formatPillCount(lastCount)}
        </Animated.Text>
      )}
    </Animated.View>
  );
}

const styles = StyleSheet.create({
  dot: { alignItems: 'center', justifyContent: 'center' },
  number: { fontFamily: FONTS.mono.semibold, fontSize: 10, lineHeight: 16, ...TABULAR },
});
