import { type ComponentType, type Ref, useLayoutEffect, useRef } from 'react';
import { PlainView, type PlainViewProps } from '../ui/Plain';
import type { LiveStyle, LiveViewProps } from './LiveView';

interface Styled {
  style: Record<'top' | 'height' | 'opacity' | 'transform', string>;
}

const Frame = PlainView as ComponentType<PlainViewProps & { ref: Ref<Styled> }>;

/** Counts down, as listeners need unique ids and the animation package numbers its own from 1 upwards. */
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
 * Animated views are costly to mount and in every frame. This view listens to its animated values itself and writes
 * only the element's style, synchronously. So it is in place at once, even if it is mounted during an animation.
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
