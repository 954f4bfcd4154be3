import { useLayoutEffect, useMemo, useState } from 'react';
import { Easing, type SharedValue, useAnimatedStyle, withTiming } from 'react-native-reanimated';
import { DRAG_HANDLE_REST_OPACITY } from '../ui/metrics';
import { dragHandleOpacitySV } from '../ui/sharedValues';
import type { RowSetting } from './faceProps';
import { useNewRowPulse } from './newRowDot';
import { rowLookFor } from './rowLook';
import { HANDLE_FADE_MS, TOGGLE_PRESS_OPACITY } from './rowMetrics';
import type { RowPalette } from './rowPalette';
import { useTrailingMarks } from './trailingMarks';

/** The handles show themselves when the page turns to manual sorting, then fade to rest. */
function useHandleStyle(dragEnabled: boolean) {
  const style = useAnimatedStyle(() => ({ opacity: dragHandleOpacitySV.get() }));
  const [wasEnabled, setWasEnabled] = useState(dragEnabled);
  const [isFading, setIsFading] = useState(false);
  if (wasEnabled !== dragEnabled) {
    setWasEnabled(dragEnabled);
    setIsFading(dragEnabled);
  }
  useLayoutEffect(() => {
    if (!isFading) return;
    const fade = { duration: HANDLE_FADE_MS, easing: Easing.out(Easing.quad) };
    dragHandleOpacitySV.set(1);
    dragHandleOpacitySV.set(withTiming(DRAG_HANDLE_REST_OPACITY, fade));
    const timer = setTimeout(() => setIsFading(false), HANDLE_FADE_MS);
    return () => clearTimeout(timer);
  }, [isFading]);
  return isFading ? style : undefined;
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

/** What all rows of one list are drawn with. `togglePress` runs to 1 while the toggle row is pressed. */
export function useRowSetting(
  inputs: RowSettingInputs,
  togglePress: SharedValue<number>,
  hasNewRows: boolean,
): RowSetting {
  const { palette, fontScale, dragEnabled, trailingBadge, trailingFill, active } = inputs;
  const marks = useTrailingMarks();
  const look = useMemo(() => rowLookFor(palette, fontScale), [palette, fontScale]);
  const handleStyle = useHandleStyle(dragEnabled);
  const pulseStyle = useNewRowPulse(active && hasNewRows);
  const toggleStyle = useAnimatedStyle(() => ({ opacity: 1 - (1 - TOGGLE_PRESS_OPACITY) * togglePress.get() }));
  return useMemo(
    () => ({
      look,
      dragEnabled,
      // A mark that was switched off is drawn until it has left.
      trailingBadge: trailingBadge || marks.showBadge,
      trailingFill: trailingFill || marks.showFill,
      badgeStyle: marks.badgeStyle,
      fillStyle: marks.fillStyle,
      handleStyle,
      pulseStyle,
      toggleStyle,
    }),
    [look, dragEnabled, trailingBadge, trailingFill, marks, handleStyle, pulseStyle, toggleStyle],
  );
}
