import { useLayoutEffect, useRef } from 'react';
import { RELEASED_FALL_MS } from '../composer/keyboardMotion';
import { device } from '../platform/device';
import type { KeyboardDragCommands, TolvoKeyboardDrag } from '../platform/keyboard';
import { useReduceMotion } from '../ui/useReduceMotion';
import { holdKeyboardDragNode } from './keyboardDrag';

function KeyboardDragView({ view: View }: { view: TolvoKeyboardDrag }) {
  const reduceMotion = useReduceMotion();
  const node = useRef<KeyboardDragCommands>(null);
  useLayoutEffect(() => holdKeyboardDragNode(node), []);
  return <View ref={node} fallMs={RELEASED_FALL_MS} reduceMotion={reduceMotion} />;
}

/** Lets a finger pull the keyboard down, on devices that support it. */
export function ComposerKeyboardArea() {
  const { keyboardDrag } = device();
  return keyboardDrag ? <KeyboardDragView view={keyboardDrag} /> : null;
}
