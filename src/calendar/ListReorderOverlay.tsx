import { memo, useEffect, useRef } from 'react';
import { useTranslation } from 'react-i18next';
import { Pressable, StyleSheet } from 'react-native';
import { GestureDetector, usePanGesture } from 'react-native-gesture-handler';
import Animated, { useAnimatedStyle, useSharedValue, withTiming } from 'react-native-reanimated';
import { useSelector } from 'react-redux';
import { endReorderMode } from '../lists/listReorder';
import type { RootState } from '../store/state';
import { useLayer } from '../ui/layer';
import { LAYER } from '../ui/layers';
import { SCRIM_FADE_MS } from '../ui/uiConstants';
import { useTheme } from '../ui/useTheme';
import { HeaderHintCover } from './HeaderHintCover';

/** A finger that moves this far is dragging, not tapping. */
const DRAG_TRAVEL = 6;
const SCRIM_OPACITY = { dark: 0.7, light: 0.5 };

/** Darkens everything but the list pills while the user reorders them. A tap on the dark area ends the reordering. */
export const ListReorderOverlay = memo(function ListReorderOverlay({ topInset }: { topInset: number }) {
  const { t } = useTranslation();
  const { colors, dark } = useTheme();
  const isOn = useSelector((state: RootState) => state.nonPersistent.listReorderMode);
  const progress = useSharedValue(0);
  useEffect(() => progress.set(withTiming(isOn ? 1 : 0, { duration: SCRIM_FADE_MS })), [isOn, progress]);

  const strength = dark ? SCRIM_OPACITY.dark : SCRIM_OPACITY.light;
  const scrim = useAnimatedStyle(() => ({ opacity: progress.get() * strength }), [strength]);
  // Catches drags, so that nothing under the dark layer moves with the finger.
  const drag = usePanGesture({ minDistance: DRAG_TRAVEL });
  const down = useRef({ pageX: 0, pageY: 0 });
  useLayer(isOn, endReorderMode);
  return (
    <>
      <GestureDetector gesture={drag} touchAction="none">
        <Animated.View
          pointerEvents={isOn ? 'auto' : 'none'}
          aria-hidden={!isOn}
          style={[StyleSheet.absoluteFill, styles.scrim, { backgroundColor: dark ? colors.background : '#000' }, scrim]}
        >
          <Pressable
            style={StyleSheet.absoluteFill}
            role={isOn ? 'button' : undefined}
            aria-label={isOn ? t('filterMenu.reorderDone') : undefined}
            focusable={isOn}
            onPressIn={({ nativeEvent: { pageX, pageY } }) => {
              down.current = { pageX, pageY };
            }}
            onPress={({ nativeEvent: { pageX, pageY } }) => {
              // A press by key has no coordinates, so the distance is NaN, and that has to count as a tap.
              if (!(Math.hypot(pageX - down.current.pageX, pageY - down.current.pageY) >= DRAG_TRAVEL))
                endReorderMode();
            }}
          />
        </Animated.View>
      </GestureDetector>
      <HeaderHintCover
        progress={progress}
        topInset={topInset}
        title={t('filterMenu.reorder')}
        hint={t('filterMenu.reorderHint')}
        active={isOn}
      />
    </>
  );
});

const styles = StyleSheet.create({ scrim: { zIndex: LAYER.headerCover } });
