import { useSyncExternalStore } from 'react';
import { device } from '../platform/device';

let zone: string | null = null;
let journeys = 0;

/** Phones take on another time zone while they are away from the app, or on the way to it. */
function follow(changed: () => void): () => void {
  zone ??= device().locale.timeZone();
  const subscription = device().lifecycle.onChange((state) => {
    const now = state === 'active' ? device().locale.timeZone() : zone;
    if (now !== zone) journeys++;
    zone = now;
    changed();
  });
  return () => subscription.remove();
}

/** Another number after each change of the time zone: a time of day that was written before is wrong then. */
export function useJourneys(): number {
  return useSyncExternalStore(follow, () => journeys);
}
