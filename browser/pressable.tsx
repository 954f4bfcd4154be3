import type { Insets, PressableProps, PressableStateCallbackType } from 'react-native';
// @ts-expect-error The package ships no types of its own.
import { Pressable as PlainPressable, View } from 'react-native-web';
import { spokenHint } from './spokenHints';

type Slop = PressableProps['hitSlop'];

function reachOf(slop: Slop) {
  const {
    top = 0,
    left = 0,
    bottom = 0,
    right = 0,
  }: Insets = typeof slop === 'number' ? { top: slop, left: slop, bottom: slop, right: slop } : (slop ?? {});
  return { position: 'absolute', top: -top, left: -left, bottom: -bottom, right: -right } as const;
}

/** A press by key comes as the browser's own event, and apps for phones look for it inside another. */
const wrapped = (onPress: PressableProps['onPress']): PressableProps['onPress'] =>
  onPress && ((event) => onPress(event.nativeEvent ? event : ({ nativeEvent: event } as unknown as typeof event)));

/** A page takes presses only where something is drawn: here a clear part under the content is as large as the reach. */
export function Pressable({ hitSlop, children, focusable, accessibilityHint, ...given }: PressableProps) {
  const props = {
    ...given,
    onPress: wrapped(given.onPress),
    ...(focusable === false && { tabIndex: -1 as const }),
    ...(accessibilityHint && { 'aria-describedby': spokenHint(accessibilityHint) }),
  };
  if (!hitSlop) return <PlainPressable {...props}>{children}</PlainPressable>;
  return (
    <PlainPressable {...props}>
      {(state: PressableStateCallbackType) => (
        <>
          <View style={reachOf(hitSlop)} />
          {typeof children === 'function' ? children(state) : children}
        </>
      )}
    </PlainPressable>
  );
}
