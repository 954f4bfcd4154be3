import { useEffect } from 'react';
import Animated, { Easing, useAnimatedStyle, useSharedValue, withRepeat, withTiming } from 'react-native-reanimated';
import { SHAPES, type Shape } from './iconShapes';
import { Drawing } from './icons';

const TURNING = 'arrow.triangle.2.circlepath';

/** Drawn without the circles that their names mention, since the toast puts each symbol on a disc. */
const SYMBOLS: Record<string, Shape> = {
  'checkmark.circle.fill': SHAPES.checkmarkStroke,
  'xmark.circle.fill': SHAPES.cross,
  'info.circle.fill': { line: 'M12 10.75v8', mark: 'M12 5.5h.01' },
  'exclamationmark.triangle.fill': { line: 'M12 5v8.5', mark: 'M12 18.5h.01' },
  'bell.fill': SHAPES.bell,
  trash: SHAPES.trash,
  [TURNING]: { line: 'M4.25 11A8 8 0 0 1 18.6 7.5M19.5 3.5v4.5H15M19.75 13A8 8 0 0 1 5.4 16.5M4.5 20.5V16H9' },
};

function Turning({ shape, color }: { shape: Shape; color: string }) {
  const turn = useSharedValue(0);
  useEffect(() => {
    turn.set(withRepeat(withTiming(360, { duration: 1100, easing: Easing.linear }), -1));
  }, [turn]);
  const motion = useAnimatedStyle(() => ({ transform: [{ rotate: `${turn.get()}deg` }] }));
  return (
    <Animated.View style={motion}>
      <Drawing shape={shape} size={19} color={color} strokeWidth={2.25} />
    </Animated.View>
  );
}

export function ToastSymbol({ name, color }: { name: string; color: string }) {
  const shape = SYMBOLS[name];
  if (!shape) return null;
  if (name === TURNING) return <Turning shape={shape} color={color} />;
  return <Drawing shape={shape} size={19} color={color} strokeWidth={2.25} />;
}
