import { type ReactNode, useLayoutEffect, useRef, useState } from 'react';
import { Provider } from 'react-redux';
import type { RootState, TolvoStore } from '../store/state';
import { useTolvoStore } from '../store/useTolvoStore';
import { drawLater, isAnswering } from './drawingTurns';

/**
 * Where a part of the screen stands. What is in view shows every change at once. What stands around it, such as the bar of
 * lists or the calendar, follows when only plans have changed: for what the user does there himself it is as quick. A page
 * beside the one in view follows always, but for another day, which may bring it into view.
 */
export type PartPlace = 'inView' | 'around' | 'beside';

type Slice = keyof RootState;

const PLANS: readonly Slice[] = [
  'tasks',
  'notes',
  'bookmarks',
  'lists',
  'attachments',
  'sharing',
  'notifications',
  'unseen',
];
const canWait: Record<PartPlace, (slice: Slice) => boolean> = {
  inView: () => false,
  around: (slice) => PLANS.includes(slice),
  beside: (slice) => slice !== 'app',
};

/** The store as a part of the screen reads it that may hear of a change a little later than the page in view. */
export function followingStore(view: TolvoStore, place: () => PartPlace) {
  const subscribers = new Set<() => void>();
  let last = view.getState();
  /** There while the part waits for its turn. */
  let shown: RootState | null = null;
  let unsubscribe: (() => void) | null = null;

  const tell = () => {
    shown = null;
    for (const subscriber of [...subscribers]) subscriber();
  };
  const catchUp = () => {
    if (shown) tell();
  };
  const follow = () => {
    const before = last;
    last = view.getState();
    const own = place();
    // What the list of the page has shown already by itself, the page draws a frame later too.
    const isAnswer = own === 'inView' && isAnswering();
    const waits = canWait[isAnswer ? 'around' : own];
    const changed = (Object.keys(last) as Slice[]).filter((slice) => before[slice] !== last[slice]);
    if (!changed.length) return;
    if (!changed.every(waits)) tell();
    else if (!shown) {
      shown = before;
      drawLater(isAnswer ? 'page' : 'around', catchUp);
    }
  };
  const store: TolvoStore = {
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
  return { store, catchUp };
}

/** Each part that follows is drawn in a frame of its own, so that no frame has to draw the whole screen. */
export function FollowingPart({ place = 'around', children }: { place?: PartPlace; children: ReactNode }) {
  const view = useTolvoStore();
  const latest = useRef(place);
  const [{ store, catchUp }] = useState(() => followingStore(view, () => latest.current));
  useLayoutEffect(() => {
    latest.current = place;
    if (place === 'inView') catchUp();
  }, [place, catchUp]);
  return <Provider store={store}>{children}</Provider>;
}
