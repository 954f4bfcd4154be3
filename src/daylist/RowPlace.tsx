import type { ComponentType, ReactNode } from 'react';
import Animated, { type SharedValue, useAnimatedStyle } from 'react-native-reanimated';
import type { PlainViewProps } from '../ui/Plain';
import { type RowMotion, rowMotionStyle } from './rowMotion';

export interface RowPlaceProps extends PlainViewProps {
  motion: RowMotion;
}

/** The frame of a row, which follows its motion. */
export const RowPlace: ComponentType<RowPlaceProps> = ({ motion, style, ...props }) => {
  const place = useAnimatedStyle(() => rowMotionStyle(motion));
  return <Animated.View {...props} style={[style, place]} />;
};

export interface RowsFrameProps {
  height: SharedValue<number>;
  children: ReactNode;
}

/** The frame of all rows of a list, which is as high as they need it. */
export const RowsFrame: ComponentType<RowsFrameProps> = ({ height, children }) => {
  const size = useAnimatedStyle(() => ({ height: height.get() }));
  return <Animated.View style={size}>{children}</Animated.View>;
};
