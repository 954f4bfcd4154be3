import { useSyncExternalStore } from 'react';
import { device } from '../platform/device';

function subscribeToLifecycle(onChange: () => void): () => void {
  const subscription = device().lifecycle.onChange(onChange);
  return () => subscription.remove();
}

export function useAppIsActive(): boolean {
  return useSyncExternalStore(subscribeToLifecycle, () => device().lifecycle.current() === 'active');
}
