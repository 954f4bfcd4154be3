import { useEffect, useMemo, useRef } from 'react';
import {
  ReduceMotion,
  type SharedValue,
  useSharedValue,
  withSequence,
  withSpring,
  withTiming,
} from 'react-native-reanimated';
import { useReduceMotion } from '../ui/useReduceMotion';
import { PRESS_FADE, PRESS_IN, PRESS_OUT } from './menuPress';

interface Latest {
  onPress?(): void;
  reduceMotion: boolean;
}

function handlersFor(press: SharedValue<number>, latest: { current: Latest }) {
  const down = () => (latest.current.reduceMotion ? withTiming(1, PRESS_FADE) : withSpring(1, PRESS_IN));
  const up = () => (latest.current.reduceMotion ? withTiming(0, PRESS_FADE) : withSpring(0, PRESS_OUT));
  let isReleased = false;
  return {
    onPressIn() {
      isReleased = false;
      press.set(down());
    },
    onPressOut() {
      isReleased = true;
      press.set(up());
    },
    onPress() {
      // The finger has already lifted. Even after a very short touch, the whole press animation should be seen.
      if (isReleased) press.set(withSequence(ReduceMotion.Never, down(), up()));
      latest.current.onPress?.();
    },
  };
}

/** How far a button is pressed, as an animated value, and the button's handlers, which never change. */
export function useMenuPress(onPress?: () => void) {
  const reduceMotion = useReduceMotion();
  const press = useSharedValue(0);
  const latest = useRef<Latest>({ onPress, reduceMotion });
  useEffect(() => {
    latest.current = { onPress, reduceMotion };
  });
  const handlers = useMemo(() => handlersFor(press, latest), [press]);
  return { press, handlers, reduceMotion };
}
