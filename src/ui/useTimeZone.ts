import { useSyncExternalStore } from 'react';
import { device } from '../platform/device';

function subscribe(onChange: () => void): () => void {
  const subscription = device().locale.onTimeZoneChange(onChange);
  return () => subscription.remove();
}

/** The device's time zone, kept current for components that show times of day. */
export function useTimeZone(): string {
  return useSyncExternalStore(subscribe, () => device().locale.timeZone());
}
