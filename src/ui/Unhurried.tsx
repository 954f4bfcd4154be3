import { type ReactNode, useDeferredValue } from 'react';

/** Holds what the first picture does not show: it is drawn right after it, between two frames. */
export function Unhurried({ children }: { children: ReactNode }) {
  return useDeferredValue(true, false) && children;
}
