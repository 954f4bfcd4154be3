import type { ReactNode } from 'react';
import type { AnyGesture } from '../ui/gestureTypes';

interface PassThroughProps {
  /** Drags the keyboard during a session. Not attached here, where the sheet's own gesture does that. */
  gesture?: AnyGesture;
  children: ReactNode;
}

/** Wraps the row of pills, for platforms where a finger that drags on it moves the keyboard. */
export function PillsKeyboardDragPassThrough({ children }: PassThroughProps) {
  return children;
}
