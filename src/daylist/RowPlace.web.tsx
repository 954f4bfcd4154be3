import { type ComponentType, type Ref, useLayoutEffect, useRef } from 'react';
import { PlainView, type PlainViewProps } from '../ui/Plain';
import type { RowPlaceProps } from './RowPlace';
import { type RowMotion, rowMotionStyle } from './rowMotion';

interface Placed {
  style: { top: string; opacity: string; transform: string };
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

/**
 * Most rows of a page never move, so a row costs no animated view here: it hears of its motion itself and then changes
 * nothing but its place.
 */
export function RowPlace({ motion, ...props }: RowPlaceProps) {
  const element = useRef<Placed>(null);
  useLayoutEffect(() => {
    const follow = () => element.current && place(element.current, motion);
    follow();
    const values = [motion.y, motion.shown, motion.scale];
    for (const value of values) value.addListener(FOLLOWER, follow);
    return () => {
      for (const value of values) value.removeListener(FOLLOWER);
    };
  }, [motion]);
  return <Frame {...props} ref={element} />;
}
