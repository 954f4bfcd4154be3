import { memo } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import Animated, { interpolate, type SharedValue, useAnimatedStyle } from 'react-native-reanimated';
import { FADING, MOVING } from '../ui/moving';
import { FONTS, TABULAR } from '../ui/typography';
import { useTheme } from '../ui/useTheme';
import {
  CIRCLE_CENTRE_Y,
  type CircleNear,
  DOT_BEYOND,
  DOT_SIZE,
  type DotRowLayout,
  dotPath,
  labelPath,
  MAX_ARC_DOTS,
  OVERFLOW_FONT_SIZE,
  OVERFLOW_LETTER_SPACING,
  placed,
  ROW_BELOW_CENTRE,
  rowLayout,
  slotProgress,
} from './dayDotsGeometry';
import type { DayDot } from './dayDotsSelector';

/**
 * Dots for which the row under the number has no room are hidden while in the row. They fade in and grow on the way to
 * the selection circle, between these two fractions of the way.
 */
const GROW_FROM = 0.15;
const GROW_TO = 0.6;
const STRIP_HEIGHT = 12;
const LABEL_WIDTH = 18;
const CROSS_BAR = { width: (DOT_SIZE - 1) * Math.SQRT2 + 1, height: 1, borderRadius: 0.5 };

/** What moves the dots: how far they have gone from the row to the selection circle, and where that circle is. */
export interface DotMotion {
  /** How far the dots have moved: 0 in the row under the number, 1 around the selection circle. */
  proximity: SharedValue<number>;
  circle: SharedValue<CircleNear>;
}

interface DotProps {
  index: number;
  layout: DotRowLayout;
  dot: DayDot;
}

/**
 * Fills a dot with its list's colour. If all of the list's tasks on a past day are done, the dot stays empty, and a
 * cross is drawn in its place.
 */
const inkOf = (dot: DayDot) => ({ backgroundColor: dot.done ? 'transparent' : dot.color });

function DoneCross({ dot }: { dot: DayDot }) {
  if (!dot.done) return null;
  return ['-45deg', '45deg'].map((rotate) => (
    <View key={rotate} style={[styles.bar, { backgroundColor: dot.color, transform: [{ rotate }] }]} />
  ));
}

function DotSlot({ index, layout, dot, motion: { proximity, circle } }: DotProps & { motion: DotMotion }) {
  const path = dotPath(index, layout);
  const place = useAnimatedStyle(() => {
    const t = slotProgress(proximity.get(), index);
    const { x, y } = placed(path, t, circle.get(), DOT_BEYOND);
    const grown = path.resting ? 1 : interpolate(t, [GROW_FROM, GROW_TO], [0, 1], 'clamp');
    return { opacity: grown, transform: [{ translateX: x }, { translateY: y }, { scale: grown }] };
  });
  return (
    <Animated.View {...MOVING} style={[styles.slot, FADING, inkOf(dot), place]}>
      <DoneCross dot={dot} />
    </Animated.View>
  );
}

function OverflowLabel({ layout, motion: { proximity, circle } }: { layout: DotRowLayout; motion: DotMotion }) {
  const color = useTheme().colors.textSecondary;
  const path = labelPath(layout);
  const { restingLabel, fanLabel } = layout;
  const changes = !!fanLabel && fanLabel !== restingLabel;
  const place = useAnimatedStyle(() => {
    const p = proximity.get();
    const { x, y } = placed(path, p, circle.get(), path.reachBeyondCircle);
    return {
      opacity: fanLabel ? 1 : interpolate(p, [0, 0.4], [1, 0], 'clamp'),
      transform: [{ translateX: x }, { translateY: y }],
    };
  });
  const resting = useAnimatedStyle(() => ({
    opacity: changes ? interpolate(proximity.get(), [0.35, 0.6], [1, 0], 'clamp') : 1,
  }));
  const fanned = useAnimatedStyle(() => ({
    opacity: interpolate(proximity.get(), [0.4, 0.65], [0, 1], 'clamp'),
  }));
  return (
    <Animated.View {...MOVING} style={[styles.label, FADING, place]}>
      <Animated.Text allowFontScaling={false} style={[styles.count, { color }, resting]}>
        {restingLabel}
      </Animated.Text>
      {changes && (
        <Animated.Text allowFontScaling={false} style={[styles.count, { color }, fanned]}>
          {fanLabel}
        </Animated.Text>
      )}
    </Animated.View>
  );
}

function RestingRow({ dots, layout }: { dots: readonly DayDot[]; layout: DotRowLayout }) {
  const color = useTheme().colors.textSecondary;
  const at = (x: number) => ({ transform: [{ translateX: x }, { translateY: ROW_BELOW_CENTRE }] });
  return (
    <>
      {dots.slice(0, layout.restingCount).map((dot, index) => (
        <View key={dot.id} style={[styles.slot, inkOf(dot), at(dotPath(index, layout).restX)]}>
          <DoneCross dot={dot} />
        </View>
      ))}
      {layout.restingLabel && (
        <View style={[styles.label, at(labelPath(layout).restX)]}>
          <Text allowFontScaling={false} style={[styles.count, { color }]}>
            {layout.restingLabel}
          </Text>
        </View>
      )}
    </>
  );
}

interface DayDotsProps {
  dots?: readonly DayDot[];
  /** Left out for a day that the selection circle is not near: its dots then need no animated styles. */
  motion?: DotMotion;
}

/** One dot for each list that has tasks on the day, in a row under the number or around the selection circle. */
export const DayDots = memo(function DayDots({ dots, motion }: DayDotsProps) {
  const drawn = dots?.filter((dot) => dot.color) ?? [];
  if (!drawn.length) return null;

  const layout = rowLayout(drawn.length);
  return (
    <View style={styles.strip} pointerEvents="none" aria-hidden>
      {motion ? (
        <>
          {drawn.slice(0, MAX_ARC_DOTS).map((dot, index) => (
            <DotSlot key={index} index={index} layout={layout} dot={dot} motion={motion} />
          ))}
          {layout.restingLabel && <OverflowLabel layout={layout} motion={motion} />}
        </>
      ) : (
        <RestingRow dots={drawn} layout={layout} />
      )}
    </View>
  );
});

const centred = { position: 'absolute', alignItems: 'center', justifyContent: 'center' } as const;

const styles = StyleSheet.create({
  strip: {
    position: 'absolute',
    left: 0,
    right: 0,
    top: CIRCLE_CENTRE_Y - STRIP_HEIGHT / 2,
    height: STRIP_HEIGHT,
    overflow: 'visible',
  },
  slot: {
    ...centred,
    left: '50%',
    marginLeft: -DOT_SIZE / 2,
    top: (STRIP_HEIGHT - DOT_SIZE) / 2,
    width: DOT_SIZE,
    height: DOT_SIZE,
    borderRadius: DOT_SIZE / 2,
  },
  bar: {
    ...CROSS_BAR,
    position: 'absolute',
    left: (DOT_SIZE - CROSS_BAR.width) / 2,
    top: (DOT_SIZE - CROSS_BAR.height) / 2,
  },
  label: { ...centred, left: '50%', marginLeft: -LABEL_WIDTH / 2, top: 0, width: LABEL_WIDTH, height: STRIP_HEIGHT },
  count: {
    position: 'absolute',
    top: -0.5,
    paddingLeft: -OVERFLOW_LETTER_SPACING / 2,
    fontFamily: FONTS.sans.medium,
    fontSize: OVERFLOW_FONT_SIZE,
    lineHeight: STRIP_HEIGHT,
    letterSpacing: OVERFLOW_LETTER_SPACING,
    textAlign: 'center',
    includeFontPadding: false,
    ...TABULAR,
  },
});
