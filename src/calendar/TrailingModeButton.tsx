import { memo } from 'react';
import { useTranslation } from 'react-i18next';
import { Pressable, StyleSheet, View, type ViewStyle } from 'react-native';
import Animated, { useAnimatedStyle } from 'react-native-reanimated';
import { useDispatch, useSelector } from 'react-redux';
import { TrailingFill } from '../daylist/Checkbox';
import { useTrailingMarks } from '../daylist/trailingMarks';
import { clamp } from '../lib/rubberBand';
import { setHighlightTrailing } from '../store/settingsSlice';
import type { RootState } from '../store/state';
import { hapticImpact } from '../ui/haptics';
import { usePressShrink } from '../ui/pressShrink';
import { Unhurried } from '../ui/Unhurried';
import { useTheme } from '../ui/useTheme';
import { type Reach, reachStyle } from './HeaderTouch';
import {
  HEADER_GLYPH_STROKE,
  headerGlyphStroke,
  ICON_BOX,
  STOPWATCH_DIAL,
  STOPWATCH_GLYPH_SIZE,
  StopwatchGlyph,
} from './headerGlyphs';

const DIAL_FRACTION = 0.4;
const GLYPH = { size: STOPWATCH_GLYPH_SIZE, strokeWidth: headerGlyphStroke(STOPWATCH_GLYPH_SIZE) };

const SCALE = STOPWATCH_GLYPH_SIZE / ICON_BOX;
const DIAL_SIZE = 2 * STOPWATCH_DIAL.r * SCALE + HEADER_GLYPH_STROKE;

interface TrailingModeButtonProps {
  containerStyle?: ViewStyle;
  hitSlop: Reach;
}

/**
 * The stopwatch button. While it is on, its dial is filled, and tasks carried over from earlier days are highlighted.
 */
export const TrailingModeButton = memo(function TrailingModeButton(props: TrailingModeButtonProps) {
  const { colors } = useTheme();
  const { t } = useTranslation();
  const dispatch = useDispatch();
  const isOn = useSelector(({ settings }: RootState) => !!settings.highlightTrailing);
  const { fillProgress, fillStyle } = useTrailingMarks();
  const { shrink, ...press } = usePressShrink();
  const offLook = useAnimatedStyle(() => ({ opacity: 1 - clamp(fillProgress?.get() ?? 0, 0, 1) }));
  const onLook = useAnimatedStyle(() => ({ opacity: clamp(fillProgress?.get() ?? 0, 0, 1) }));

  const toggle = () => {
    hapticImpact('light');
    dispatch(setHighlightTrailing(!isOn));
  };
  return (
    <Pressable
      {...press}
      onPress={toggle}
      role="switch"
      aria-checked={isOn}
      aria-label={t('settings.highlightTrailing')}
      style={reachStyle(props.hitSlop, props.containerStyle)}
    >
      <Animated.View style={[styles.glyph, shrink]}>
        <Animated.View style={[styles.layer, offLook]}>
          <StopwatchGlyph {...GLYPH} color={colors.textDim} hand />
        </Animated.View>
        <Unhurried seen={isOn}>
          <Animated.View style={[styles.layer, onLook]}>
            <StopwatchGlyph {...GLYPH} color={colors.text} hand={false} />
          </Animated.View>
          <View style={styles.dial}>
            <Animated.View style={fillStyle}>
              <TrailingFill
                size={DIAL_SIZE}
                strokeWidth={HEADER_GLYPH_STROKE}
                fraction={DIAL_FRACTION}
                color={colors.text}
              />
            </Animated.View>
          </View>
        </Unhurried>
      </Animated.View>
    </Pressable>
  );
});

const styles = StyleSheet.create({
  glyph: { width: STOPWATCH_GLYPH_SIZE, height: STOPWATCH_GLYPH_SIZE },
  layer: { ...StyleSheet.absoluteFill, pointerEvents: 'none' },
  dial: {
    position: 'absolute',
    left: STOPWATCH_DIAL.cx * SCALE - DIAL_SIZE / 2,
    top: STOPWATCH_DIAL.cy * SCALE - DIAL_SIZE / 2,
    pointerEvents: 'none',
  },
});
