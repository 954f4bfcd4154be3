import { type ReactNode, useEffect, useState } from 'react';
import { View } from 'react-native';
import Animated, { useAnimatedStyle, useSharedValue, withDelay, withSpring, withTiming } from 'react-native-reanimated';
import { clamp } from '../lib/rubberBand';
import { SHORT_FADE, SPRING_SETTLE } from '../ui/motion';

const ENTRANCE_RISE = 12;

/** How an item enters the list, with the delay in milliseconds; null for no animation. */
export type Entrance = { delay: number } | null;

function useEntranceStyle(entrance: { delay: number }, reduceMotion: boolean) {
  const progress = useSharedValue(0);
  const [first] = useState({ delay: entrance.delay, reduceMotion });
  useEffect(() => {
    progress.set(first.reduceMotion ? withTiming(1, SHORT_FADE) : withDelay(first.delay, withSpring(1, SPRING_SETTLE)));
  }, [first, progress]);
  return useAnimatedStyle(() => ({
    opacity: clamp(progress.get(), 0, 1),
    transform: [{ translateY: first.reduceMotion ? 0 : ENTRANCE_RISE * (1 - progress.get()) }],
  }));
}

interface EnteringProps {
  entrance: Entrance;
  reduceMotion: boolean;
  children: ReactNode;
}

function Rising({ entrance, reduceMotion, children }: EnteringProps & { entrance: { delay: number } }) {
  return <Animated.View style={useEntranceStyle(entrance, reduceMotion)}>{children}</Animated.View>;
}

/** Only the first value of `entrance` counts, so that no item is animated twice. */
export function Entering({ entrance, ...props }: EnteringProps) {
  const [first] = useState(entrance);
  return first ? <Rising entrance={first} {...props} /> : <View>{props.children}</View>;
}
