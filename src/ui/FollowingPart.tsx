import { type ReactNode, useLayoutEffect, useRef, useState } from 'react';
import { Provider } from 'react-redux';
import { getStoreView } from '../store/access';
import type { RootState, TolvoStore } from '../store/state';
import { drawLater, isAnswering } from './drawingTurns';

/**
 * Where a part of the screen is. This decides which changes of the store it may render a few frames late.
 * - "inView", the current day's page: only changes made by a touch on a row, since that row shows them at once.
 * - "around" that page, such as the calendar or the bar of lists: changes of the slices in `PLANS`.
 * - "beside" it, a neighbouring day's page: all but a change of the selected day, which may bring this page into view.
 * - "beneath", the root that contains all of these: the same changes as "inView".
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

/** A view of the store for one part of the screen. Some changes appear in it a few frames late. */
export function followingStore(view: TolvoStore, place: () => PartPlace) {
  const subscribers = new Set<() => void>();
  let last = view.getState();
  /** The older state that the part still shows while it waits for its turn; null otherwise. */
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
    // A touched row shows the change at once, so even the current page may render it later.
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
 * A part of the screen that renders in a frame of its own, so that no frame has to render the whole screen. It
 * subscribes to the store by itself, not through its parent.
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
