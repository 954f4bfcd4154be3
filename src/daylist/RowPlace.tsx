import { type ReactNode, useMemo } from 'react';
import type { SharedValue } from 'react-native-reanimated';
import type { PlainViewProps } from '../ui/Plain';
import { type LiveStyle, LiveView } from './LiveView';
import { type RowMotion, rowMotionStyle } from './rowMotion';

interface RowPlaceProps extends PlainViewProps {
  motion: RowMotion;
}

/** The frame of a row, which follows the row's animated values. */
export function RowPlace({ motion, ...props }: RowPlaceProps) {
  const live = useMemo(
    (): LiveStyle => ({ follows: [motion.y, motion.shown, motion.scale], now: () => rowMotionStyle(motion) }),
    [motion],
  );
  return <LiveView {...props} live={live} />;
}

interface RowsFrameProps {
  height: SharedValue<number>;
  children: ReactNode;
}

/** The frame around all rows. Its height changes synchronously, so the page can scroll to its new end at once. */
export function RowsFrame({ height, children }: RowsFrameProps) {
  const live = useMemo((): LiveStyle => ({ follows: [height], now: () => ({ height: height.get() }) }), [height]);
  return <LiveView live={live}>{children}</LiveView>;
}
