import { useSyncExternalStore } from 'react';
import { device } from '../platform/device';

function subscribe(onChange: () => void): () => void {
  const subscription = device().accessibility.onReduceMotionChange(onChange);
  return () => subscription.remove();
}

/** The system's wish for less motion, kept current. */
export function useReduceMotion(): boolean {
  return useSyncExternalStore(subscribe, () => device().accessibility.reducesMotion());
}
