import { useEffect, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { StyleSheet, View } from 'react-native';
import Animated, {
  Easing,
  type SharedValue,
  useAnimatedStyle,
  useSharedValue,
  withDelay,
  withSpring,
  withTiming,
} from 'react-native-reanimated';
import { CheckmarkStrokeIcon } from '../ui/icons';
import { SHORT_FADE, SPRING_BOUNCY, SPRING_SETTLE, type Spring } from '../ui/motion';
import { MAX_FONT_MULTIPLIER, mono, TRACKING } from '../ui/typography';
import { useReduceMotion } from '../ui/useReduceMotion';
import { useTheme } from '../ui/useTheme';
import { ALL_CLEAR_MARK_SIZE } from './allClear';

const MARK_FROM = 0.4;
const MARK_DELAY_MS = 120;
const RING_FROM = 0.7;
const RING_TO = 2.4;
const RING_OPACITY = 0.7;
const RING_DELAY_MS = 160;
const SPARK_FROM = 8;
const SPARK_OPACITY = 0.9;
const SPARK_SIZE = 4;
const SPARK_FADE_MS = 250;
/** A spark begins to fade this long after it has begun to fly. */
const SPARK_FADE_DELAY_MS = 160;
const RISE = 10;
const TITLE_DELAY_MS = 200;
const HINT_DELAY_MS = 260;
const FADE_MS = 150;

/** Of the eight sparks, the four diagonal ones start a little later and fly less far. */
const SPARKS = [0, 45, 90, 135, 180, 225, 270, 315].map((angle) =>
  angle % 90 ? { angle, delay: 200, reach: 22 } : { angle, delay: 160, reach: 28 },
);

/** An animated value that runs from 0 to 1 once, after a delay. Without `plays` it is 1 from the start. */
function useEntry(plays: boolean, delay: number, motion: { spring: Spring } | { fadeMs: number }): SharedValue<number> {
  const value = useSharedValue(plays ? 0 : 1);
  // biome-ignore lint/correctness/useExhaustiveDependencies: An entrance is fixed when its view comes.
  useEffect(() => {
    if (!plays) return;
    const run =
      'spring' in motion
        ? withSpring(1, motion.spring)
        : withTiming(1, { duration: motion.fadeMs, easing: Easing.out(Easing.cubic) });
    value.set(withDelay(delay, run));
  }, []);
  return value;
}

function sparkStyle(angle: number, reach: number, travel: number, faded: number) {
  'worklet';
  return {
    opacity: travel > 0 ? Math.max(0, SPARK_OPACITY * (1 - faded)) : 0,
    transform: [
      { rotate: `${angle}deg` },
      { translateY: -(SPARK_FROM + (reach - SPARK_FROM) * travel) },
      { scale: 1 - 0.5 * travel },
    ],
  };
}

function Spark({ angle, delay, reach, color }: { angle: number; delay: number; reach: number; color: string }) {
  const travel = useEntry(true, delay, { spring: SPRING_SETTLE });
  const faded = useEntry(true, delay + SPARK_FADE_DELAY_MS, { fadeMs: SPARK_FADE_MS });
  const motion = useAnimatedStyle(() => sparkStyle(angle, reach, travel.get(), faded.get()));
  return <Animated.View style={[styles.spark, { backgroundColor: color }, motion]} />;
}

function ringStyle(value: number) {
  'worklet';
  return {
    opacity: value > 0 ? Math.max(0, RING_OPACITY * (1 - value)) : 0,
    transform: [{ scale: RING_FROM + (RING_TO - RING_FROM) * value }],
  };
}

function Ring({ color }: { color: string }) {
  const value = useEntry(true, RING_DELAY_MS, { spring: SPRING_SETTLE });
  const motion = useAnimatedStyle(() => ringStyle(value.get()));
  return <Animated.View style={[styles.ring, { borderColor: color }, motion]} />;
}

function useRisingStyle(plays: boolean, delay: number) {
  const rise = useEntry(plays, delay, { spring: SPRING_SETTLE });
  const shown = useEntry(plays, delay, { fadeMs: FADE_MS });
  return useAnimatedStyle(() => ({ opacity: shown.get(), transform: [{ translateY: RISE * (1 - rise.get()) }] }));
}

export interface AllClearBlockProps {
  hint: string;
  /** Identifies one run of the entrance animation. Callers use it as the React key, so each run gets a new block. */
  token: number;
  /** Whether to play the entrance animation: true when the user has just completed the day's last open task. */
  enters: boolean;
  onEntered?: (token: number) => void;
}

/** Says that everything planned for today is done. */
export function AllClearBlock({ hint, token, enters, onEntered }: AllClearBlockProps) {
  const { t } = useTranslation();
  const { colors } = useTheme();
  const reduceMotion = useReduceMotion();
  const [entrance] = useState(() => (!enters ? 'rest' : reduceMotion ? 'fade' : 'burst'));
  const bursts = entrance === 'burst';

  const shown = useSharedValue(entrance === 'fade' ? 0 : 1);
  // biome-ignore lint/correctness/useExhaustiveDependencies: A block enters once.
  useEffect(() => {
    if (entrance === 'rest') return;
    onEntered?.(token);
    if (entrance === 'fade') {
      shown.set(withTiming(1, SHORT_FADE));
    }
  }, []);

  const markSize = useEntry(bursts, MARK_DELAY_MS, { spring: SPRING_BOUNCY });
  const markShown = useEntry(bursts, MARK_DELAY_MS, { fadeMs: FADE_MS });
  const blockStyle = useAnimatedStyle(() => ({ opacity: shown.get() }));
  const markStyle = useAnimatedStyle(() => ({
    opacity: markShown.get(),
    transform: [{ scale: MARK_FROM + (1 - MARK_FROM) * markSize.get() }],
  }));
  const titleStyle = useRisingStyle(bursts, TITLE_DELAY_MS);
  const hintStyle = useRisingStyle(bursts, HINT_DELAY_MS);

  const title = t('emptyList.allClear');
  return (
    <Animated.View
      accessible
      role="status"
      aria-live="polite"
      aria-label={`${title}. ${hint}`}
      style={[styles.block, blockStyle]}
    >
      <View style={styles.burst}>
        {bursts && (
          <>
            <Ring color={colors.accentInk} />
            {SPARKS.map((spark) => (
              <Spark key={spark.angle} {...spark} color={colors.accentInk} />
            ))}
          </>
        )}
        <Animated.View style={[styles.mark, { backgroundColor: colors.accentSoft }, markStyle]}>
          <CheckmarkStrokeIcon size={14} strokeWidth={1.6} color={colors.accentInk} />
        </Animated.View>
      </View>
      <Animated.Text
        maxFontSizeMultiplier={MAX_FONT_MULTIPLIER}
        style={[styles.title, { color: colors.accentInk }, titleStyle]}
      >
        {title}
      </Animated.Text>
      <Animated.Text
        numberOfLines={2}
        maxFontSizeMultiplier={MAX_FONT_MULTIPLIER}
        style={[styles.hint, { color: colors.textSecondary }, hintStyle]}
      >
        {hint}
      </Animated.Text>
    </Animated.View>
  );
}

const circle = { width: ALL_CLEAR_MARK_SIZE, height: ALL_CLEAR_MARK_SIZE, borderRadius: ALL_CLEAR_MARK_SIZE / 2 };
const centre = (ALL_CLEAR_MARK_SIZE - SPARK_SIZE) / 2;

const styles = StyleSheet.create({
  block: { alignItems: 'center', paddingHorizontal: 24 },
  burst: { width: ALL_CLEAR_MARK_SIZE, height: ALL_CLEAR_MARK_SIZE, marginBottom: 10 },
  ring: { ...circle, position: 'absolute', borderWidth: 1 },
  spark: {
    position: 'absolute',
    top: centre,
    left: centre,
    width: SPARK_SIZE,
    height: SPARK_SIZE,
    borderRadius: SPARK_SIZE / 2,
  },
  mark: { ...circle, alignItems: 'center', justifyContent: 'center' },
  title: mono(15, '500', { letterSpacing: TRACKING.wide, textAlign: 'center' }),
  hint: mono(12, '400', { letterSpacing: TRACKING.normal, textAlign: 'center', marginTop: 6 }),
});
