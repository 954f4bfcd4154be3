import { memo, useSyncExternalStore } from 'react';
import type { PageProps } from '../home/InfinitePager';
import { FollowingPart } from '../ui/FollowingPart';
import { NativeDayListBody } from './NativeDayListBody';
import { RecyclingListBody } from './RecyclingListBody';

// One switch for the whole process, never stored. Only the settings' debug page turns it off.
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

/** What the pager draws for a day. Its other properties last as long as the pager does. */
export const DayListBodyMemo = memo(
  DayListBody,
  (before, after) => before.index === after.index && before.isActive === after.isActive,
);
