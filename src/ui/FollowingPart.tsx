import { type ReactNode, useLayoutEffect, useRef, useState } from 'react';
import { Provider } from 'react-redux';
import { getStoreView } from '../store/access';
import type { RootState, TolvoStore } from '../store/state';
import { drawLater, isAnswering } from './drawingTurns';

/**
 * Where a part of the screen stands, which says what it may show a little later.
 * - "inView": nothing but what its list has shown already.
 * - "around", such as the bar of lists or the calendar: changes of plans, but not what the user does there himself.
 * - "beside", a neighbouring page: all but another selected day, which may bring it into view.
 * - "beneath", what all these stand on: only what the user does to a row, which the page shows first.
 */
export type PartPlace = 'inView' | 'around' | 'beside' | 'beneath';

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
  beneath: () => false,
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
    const waits = canWait[isAnswering() && own !== 'beside' ? 'around' : own];
    const changed = (Object.keys(last) as Slice[]).filter((slice) => before[slice] !== last[slice]);
    if (!changed.length) return;
    if (!changed.every(waits)) tell();
    else if (!shown) {
      shown = before;
      drawLater(own === 'inView' ? 'page' : 'around', catchUp);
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

/**
 * Each part that follows is drawn in a frame of its own, so that no frame has to draw the whole screen. It hears of changes
 * by itself, not through the part that it stands in.
 */
export function FollowingPart({ place = 'around', children }: { place?: PartPlace; children: ReactNode }) {
  const latest = useRef(place);
  const [{ store, catchUp }] = useState(() => followingStore(getStoreView()!, () => latest.current));
  useLayoutEffect(() => {
    latest.current = place;
    if (place === 'inView') catchUp();
  }, [place, catchUp]);
  return <Provider store={store}>{children}</Provider>;
}
