import { type ReactNode, useLayoutEffect, useRef, useState } from 'react';
import { Provider } from 'react-redux';
import type { RootState, TolvoStore } from '../store/state';
import { useTolvoStore } from '../store/useTolvoStore';
import { afterAnswers, answersNow, drawAfterAnswer } from './afterLook';

/** What is planned, and by whom. All else in the store is what the user is doing, or how he wants the app. */
const PLANNED: ReadonlySet<string> = new Set<keyof RootState>([
  'tasks',
  'notes',
  'bookmarks',
  'lists',
  'attachments',
  'sharing',
  'notifications',
  'unseen',
]);

const isPlanAlone = (before: RootState, after: RootState) =>
  Object.keys(after).every((slice) => PLANNED.has(slice) || before[slice as never] === after[slice as never]);

/** The store as a part of the screen reads it that may hear of changed plans a little later than the page in view. */
export function followingStore(view: TolvoStore, follows: () => boolean): TolvoStore {
  const subscribers = new Set<() => void>();
  let last = view.getState();
  /** There while the part waits for its turn. */
  let shown: RootState | null = null;
  let unsubscribe: (() => void) | null = null;

  const tell = () => {
    shown = null;
    for (const subscriber of [...subscribers]) subscriber();
  };
  const follow = () => {
    const before = last;
    last = view.getState();
    const isFirst = !follows();
    if (!isPlanAlone(before, last) || (isFirst && !answersNow())) tell();
    else if (!shown) {
      shown = before;
      const wait = isFirst ? drawAfterAnswer : afterAnswers;
      wait(() => {
        if (shown) tell();
      });
    }
  };
  return {
    ...view,
    getState: () => shown ?? view.getState(),
    subscribe(subscriber: () => void) {
      if (!unsubscribe) {
        last = view.getState();
        unsubscribe = view.subscribe(follow);
      }
      subscribers.add(subscriber);
      return () => {
        subscribers.delete(subscriber);
        if (subscribers.size) return;
        unsubscribe?.();
        unsubscribe = null;
        shown = null;
      };
    },
  };
}

interface FollowingPartProps {
  /** In view, and so no follower at this moment. */
  isAhead?: boolean;
  children: ReactNode;
}

/**
 * A part of the screen that stands around the page in view. When plans change, by the user or by others, the page shows it
 * first, and each of these parts after it in a frame of its own: no frame has to draw them all. What the list of the page has
 * shown already by itself, the page draws a frame later too.
 */
export function FollowingPart({ isAhead = false, children }: FollowingPartProps) {
  const view = useTolvoStore();
  const ahead = useRef(isAhead);
  useLayoutEffect(() => {
    ahead.current = isAhead;
  }, [isAhead]);
  const [store] = useState(() => followingStore(view, () => !ahead.current));
  return <Provider store={store}>{children}</Provider>;
}
