import { type ComponentType, type Ref, useLayoutEffect, useRef } from 'react';
import type { SharedValue } from 'react-native-reanimated';
import { PlainView, type PlainViewProps } from '../ui/Plain';
import type { RowPlaceProps, RowsFrameProps } from './RowPlace';
import { type RowMotion, rowMotionStyle } from './rowMotion';

interface Placed {
  style: { top: string; height: string; opacity: string; transform: string };
}

const Frame = PlainView as ComponentType<PlainViewProps & { ref: Ref<Placed> }>;

/** The animation package counts its own listeners from 1. */
const FOLLOWER = -1;

function place(element: Placed, motion: RowMotion): void {
  const { top, opacity, transform } = rowMotionStyle(motion);
  element.style.top = `${top}px`;
  element.style.opacity = String(opacity);
  element.style.transform = transform.map(({ scale }) => `scale(${scale})`).join(' ');
}

/** Tells of every change at once, and of how it is now. */
function follow(values: ReadonlyArray<SharedValue<number>>, tell: () => void): () => void {
  tell();
  for (const value of values) value.addListener(FOLLOWER, tell);
  return () => {
    for (const value of values) value.removeListener(FOLLOWER);
  };
}

/**
 * Most rows of a page never move, so a row costs no animated view here: it hears of its motion itself and then changes
 * nothing but its place.
 */
export function RowPlace({ motion, ...props }: RowPlaceProps) {
  const element = useRef<Placed>(null);
  useLayoutEffect(
    () => follow([motion.y, motion.shown, motion.scale], () => element.current && place(element.current, motion)),
    [motion],
  );
  return <Frame {...props} ref={element} />;
}

/** An animated view would be higher a frame later, and the page could not be scrolled to its new end until then. */
export function RowsFrame({ height, children }: RowsFrameProps) {
  const element = useRef<Placed>(null);
  useLayoutEffect(
    () =>
      follow([height], () => {
        if (element.current) element.current.style.height = `${height.get()}px`;
      }),
    [height],
  );
  return <Frame ref={element}>{children}</Frame>;
}
