import { useLayoutEffect, useMemo, useState } from 'react';
import { Easing, type SharedValue, useAnimatedStyle, useSharedValue, withTiming } from 'react-native-reanimated';
import { DRAG_HANDLE_REST_OPACITY } from '../ui/uiConstants';
import { dragHandleOpacitySV } from '../ui/uiSharedValues';
import type { RowSetting } from './faceProps';
import { useNewRowPulse } from './NewRowDot';
import { rowLookFor } from './rowLook';
import { HANDLE_FADE_MS, TOGGLE_PRESS_OPACITY } from './rowMetrics';
import type { RowPalette } from './rowPalette';
import { useTrailingMarks } from './trailingMarks';

const HANDLE_SLIDE = 12;
const HANDLE_SLIDE_MS = 200;

/**
 * When manual sorting is switched on, the drag handles slide in, and then fade from bright to faint. When it is
 * switched off, they slide out, and are drawn until they have gone.
 */
function useHandles(dragEnabled: boolean) {
  const presence = useSharedValue(dragEnabled ? 1 : 0);
  const handleStyle = useAnimatedStyle(() => ({ opacity: dragHandleOpacitySV.get() }));
  const handleSlide = useAnimatedStyle(() => ({
    opacity: presence.get(),
    transform: [{ translateX: HANDLE_SLIDE * (1 - presence.get()) }],
  }));
  const [wasEnabled, setWasEnabled] = useState(dragEnabled);
  const [isMoving, setIsMoving] = useState(false);
  if (wasEnabled !== dragEnabled) {
    setWasEnabled(dragEnabled);
    setIsMoving(true);
  }
  useLayoutEffect(() => {
    if (!isMoving) return;
    const easing = Easing.out(Easing.quad);
    presence.set(withTiming(dragEnabled ? 1 : 0, { duration: HANDLE_SLIDE_MS, easing }));
    if (dragEnabled) {
      dragHandleOpacitySV.set(1);
      dragHandleOpacitySV.set(withTiming(DRAG_HANDLE_REST_OPACITY, { duration: HANDLE_FADE_MS, easing }));
    }
    const timer = setTimeout(() => setIsMoving(false), dragEnabled ? HANDLE_FADE_MS : HANDLE_SLIDE_MS);
    return () => clearTimeout(timer);
  }, [isMoving, dragEnabled, presence]);
  return useMemo(
    () => ({ dragEnabled: dragEnabled || isMoving, ...(isMoving && { handleStyle, handleSlide }) }),
    [dragEnabled, isMoving, handleStyle, handleSlide],
  );
}

export interface RowSettingInputs {
  palette: RowPalette;
  fontScale: number;
  dragEnabled: boolean;
  trailingBadge: boolean;
  trailingFill: boolean;
  /** The page is the one that the pager shows. */
  active: boolean;
}

/** What all rows of one list are drawn with. `togglePressSV` runs to 1 while the toggle row is pressed. */
export function useRowSetting(
  inputs: RowSettingInputs,
  togglePressSV: SharedValue<number>,
  hasNewRows: boolean,
): RowSetting {
  const { palette, fontScale, dragEnabled, trailingBadge, trailingFill, active } = inputs;
  const marks = useTrailingMarks();
  const look = rowLookFor(palette, fontScale);
  const handles = useHandles(dragEnabled);
  const newDotStyle = useNewRowPulse(active && hasNewRows);
  const toggleStyle = useAnimatedStyle(() => ({ opacity: 1 - (1 - TOGGLE_PRESS_OPACITY) * togglePressSV.get() }));
  return useMemo(
    () => ({
      look,
      ...handles,
      // A mark that was switched off is drawn until it has animated out.
      trailingBadge: trailingBadge || marks.showBadge,
      trailingFill: trailingFill || marks.showFill,
      badgeStyle: marks.badgeStyle,
      fillStyle: marks.fillStyle,
      newDotStyle,
      toggleStyle,
    }),
    [look, handles, trailingBadge, trailingFill, marks, newDotStyle, toggleStyle],
  );
}
