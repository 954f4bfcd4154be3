import type { ComponentType } from 'react';
import Animated, { useAnimatedStyle } from 'react-native-reanimated';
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
