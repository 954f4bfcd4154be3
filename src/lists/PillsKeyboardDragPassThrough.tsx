import type { ReactNode } from 'react';
import type { AnyGesture } from '../ui/gestureTypes';

interface PassThroughProps {
  /**
   * Drags the keyboard while an item is being written or edited. Unused here, as the action sheet's gesture does it.
   */
  gesture?: AnyGesture;
  children: ReactNode;
}

/**
 * On some platforms, a finger that drags on the pills moves the keyboard. Here this wrapper only renders its children.
 */
export function PillsKeyboardDragPassThrough({ children }: PassThroughProps) {
  return children;
}
