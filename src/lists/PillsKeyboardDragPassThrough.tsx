import type { ReactNode } from 'react';
import type { AnyGesture } from '../ui/gestureTypes';

interface PassThroughProps {
  /** The session's drag of the keyboard. The sheet's own gesture serves it here, so nothing is attached. */
  gesture?: AnyGesture;
  children: ReactNode;
}

/** Around the row of pills, for platforms where the keyboard follows a finger on it. */
export function PillsKeyboardDragPassThrough({ children }: PassThroughProps) {
  return children;
}
