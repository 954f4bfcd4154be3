import { useSyncExternalStore } from 'react';
import { device } from '../platform/device';

function subscribe(onChange: () => void): () => void {
  const subscription = device().locale.onTimeZoneChange(onChange);
  return () => subscription.remove();
}

/** For what writes times of day: in another zone they are others. */
export function useTimeZone(): string {
  return useSyncExternalStore(subscribe, () => device().locale.timeZone());
}
