import { type ReactNode, useMemo } from 'react';
import type { SharedValue } from 'react-native-reanimated';
import type { PlainViewProps } from '../ui/Plain';
import { type LiveStyle, LiveView } from './LiveView';
import { type RowMotion, rowMotionStyle } from './rowMotion';

interface RowPlaceProps extends PlainViewProps {
  motion: RowMotion;
}

/** The frame of a row, which follows its motion. */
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

/** The frame of all rows of a list. It is as high as they need it at once: the page can be scrolled to its new end. */
export function RowsFrame({ height, children }: RowsFrameProps) {
  const live = useMemo((): LiveStyle => ({ follows: [height], now: () => ({ height: height.get() }) }), [height]);
  return <LiveView live={live}>{children}</LiveView>;
}
