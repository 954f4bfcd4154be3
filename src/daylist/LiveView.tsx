import type { ComponentType } from 'react';
import Animated, { useAnimatedStyle } from 'react-native-reanimated';
import type { PlainViewProps } from '../ui/Plain';

/** An animated value of whatever type. */
interface Followed {
  addListener(id: number, listener: () => void): void;
  removeListener(id: number): void;
}

/** A style that depends on animated values. */
export interface LiveStyle {
  /** The animated values that `now` reads. A change of any of them updates the view. */
  follows: readonly Followed[];
  now(): {
    top?: number;
    height?: number;
    opacity?: number;
    transform?: Array<{ translateY: number } | { scale: number }>;
  };
}

export interface LiveViewProps extends PlainViewProps {
  live: LiveStyle;
}

/** A view that follows animated values. At rest it costs no more than a plain one. */
export const LiveView: ComponentType<LiveViewProps> = ({ live, style, ...props }) => {
  const moving = useAnimatedStyle(() => live.now());
  return <Animated.View {...props} style={[style, moving]} />;
};
