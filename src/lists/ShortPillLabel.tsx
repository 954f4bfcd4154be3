import { memo } from 'react';
import { type LayoutChangeEvent, StyleSheet, type TextStyle, View } from 'react-native';
import Animated, { type AnimatedStyle, type SharedValue, useAnimatedStyle } from 'react-native-reanimated';
import { FONTS, MAX_FONT_MULTIPLIER } from '../ui/typography';
import { PillGlyphs } from './PillGlyphs';
import {
  type ExpansionMap,
  estimatedInitialsWidth,
  expansionOf,
  geomComplete,
  SHORT_GROUP_MAX,
  type ShortGeom,
  type ShortGeoms,
  shortFullOpacity,
  shortInitialsOpacity,
  shortSlotWidth,
} from './shortNames';

interface ShortPillLabelProps {
  pillId: string;
  label: string;
  initials: string;
  a11yLabel: string;
  isViewer: boolean;
  isShared: boolean;
  isHidden: boolean;
  glyphColor: string;
  textStyle: AnimatedStyle<TextStyle>;
  geom: SharedValue<ShortGeoms>;
  expand: SharedValue<ExpansionMap>;
  onGeom(pillId: string, key: keyof ShortGeom, value: number): void;
}

/** A list's initials, which can widen into the full name. Reports the widths of both to the bar. */
export const ShortPillLabel = memo(function ShortPillLabel(props: ShortPillLabelProps) {
  const { pillId, label, initials, a11yLabel, glyphColor, textStyle, geom, expand, onGeom } = props;
  const estimate = estimatedInitialsWidth(initials);
  const report = (key: 'full' | 'short') => (event: LayoutChangeEvent) =>
    onGeom(pillId, key, event.nativeEvent.layout.width);

  const slot = useAnimatedStyle(() => {
    const measured = geom.get()[pillId];
    return { width: geomComplete(measured) ? shortSlotWidth(measured, expansionOf(expand.get(), pillId)) : estimate };
  });
  const full = useAnimatedStyle(() => ({ opacity: shortFullOpacity(expansionOf(expand.get(), pillId)) }));
  const short = useAnimatedStyle(() => ({ opacity: shortInitialsOpacity(expansionOf(expand.get(), pillId)) }));
  const text = { maxFontSizeMultiplier: MAX_FONT_MULTIPLIER, numberOfLines: 1 };
  return (
    <Animated.View style={[styles.slot, slot]} accessible aria-label={a11yLabel}>
      <View style={styles.rail}>
        <Animated.View style={[styles.full, full]} onLayout={report('full')}>
          <PillGlyphs {...props} color={glyphColor} />
          <Animated.Text {...text} ellipsizeMode="tail" style={[styles.text, styles.name, textStyle]}>
            {label || initials}
          </Animated.Text>
        </Animated.View>
        <Animated.View style={[styles.initials, short]} onLayout={report('short')}>
          <Animated.Text {...text} style={[styles.text, textStyle]}>
            {initials}
          </Animated.Text>
        </Animated.View>
      </View>
    </Animated.View>
  );
});

const styles = StyleSheet.create({
  slot: { flexDirection: 'row', alignItems: 'center', overflow: 'hidden', flexGrow: 0, flexShrink: 0 },
  rail: { flexDirection: 'row', alignItems: 'center', width: SHORT_GROUP_MAX, flexShrink: 0 },
  full: { flexDirection: 'row', alignItems: 'center', maxWidth: SHORT_GROUP_MAX },
  initials: { position: 'absolute', left: 0, top: 0, bottom: 0, justifyContent: 'center' },
  text: { fontFamily: FONTS.sans.semibold, fontSize: 13 },
  name: { flexShrink: 1 },
});
