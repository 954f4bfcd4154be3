import { memo, useSyncExternalStore } from 'react';
import type { PageProps } from '../home/InfinitePager';
import { FollowingPart } from '../ui/FollowingPart';
import { NativeDayListBody } from './NativeDayListBody';
import { RecyclingListBody } from './RecyclingListBody';

// Whether the native list draws the day pages; otherwise `RecyclingListBody` does. One switch for the whole process,
// set in the debug settings and never stored.
let isNative = true;
const listeners = new Set<() => void>();

export function isNativeDayList(): boolean {
  return isNative;
}

export function setNativeDayList(on: unknown): void {
  if (isNative === !!on) return;
  isNative = !!on;
  for (const listener of [...listeners]) listener();
}

function subscribe(listener: () => void): () => void {
  listeners.add(listener);
  return () => listeners.delete(listener);
}

function useNativeDayList(): boolean {
  return useSyncExternalStore(subscribe, isNativeDayList);
}

function DayListBody(props: PageProps) {
  const Body = useNativeDayList() ? NativeDayListBody : RecyclingListBody;
  return (
    <FollowingPart place={props.isActive ? 'inView' : 'beside'}>
      <Body {...props} />
    </FollowingPart>
  );
}

/**
 * One day page of the pager. Only `index` and `isActive` are compared, as its other props never change while the pager
 * lives.
 */
export const DayListBodyMemo = memo(
  DayListBody,
  (before, after) => before.index === after.index && before.isActive === after.isActive,
);
