import { useSyncExternalStore } from 'react';
import { device } from '../platform/device';

function subscribe(onChange: () => void): () => void {
  const subscription = device().accessibility.onReduceMotionChange(onChange);
  return () => subscription.remove();
}

/** Whether the system asks for reduced motion, kept current. */
export function useReduceMotion(): boolean {
  return useSyncExternalStore(subscribe, () => device().accessibility.reducesMotion());
}
