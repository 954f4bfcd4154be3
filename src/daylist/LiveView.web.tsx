import { type ComponentType, type Ref, useLayoutEffect, useRef } from 'react';
import { PlainView, type PlainViewProps } from '../ui/Plain';
import type { LiveStyle, LiveViewProps } from './LiveView';

interface Styled {
  style: Record<'top' | 'height' | 'opacity' | 'transform', string>;
}

const Frame = PlainView as ComponentType<PlainViewProps & { ref: Ref<Styled> }>;

/** The animation package counts its own listeners from 1 on; a value has one of each number. */
let lastFollower = 0;

function write({ style }: Styled, live: LiveStyle): void {
  const { top, height, opacity, transform } = live.now();
  if (top !== undefined) style.top = `${top}px`;
  if (height !== undefined) style.height = `${height}px`;
  if (opacity !== undefined) style.opacity = String(opacity);
  if (!transform) return;
  const steps = transform.map((step) =>
    'scale' in step ? `scale(${step.scale})` : `translateY(${step.translateY}px)`,
  );
  style.transform = steps.join(' ');
}

/**
 * An animated view costs much to mount and more in each frame. This one hears of its values itself and then changes
 * nothing but its style, in the very moment: what is mounted in the middle of a motion is at its place at once.
 */
export function LiveView({ live, ...props }: LiveViewProps) {
  const element = useRef<Styled>(null);
  useLayoutEffect(() => {
    const follower = --lastFollower;
    const tell = () => {
      if (element.current) write(element.current, live);
    };
    tell();
    for (const value of live.follows) value.addListener(follower, tell);
    return () => {
      for (const value of live.follows) value.removeListener(follower);
    };
  }, [live]);
  return <Frame {...props} ref={element} />;
}
