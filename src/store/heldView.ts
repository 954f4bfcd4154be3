import { releaseSheetBody } from './sheetBodyHold';
import type { RootState, TolvoStore } from './state';

// When a composer or edit session starts or ends (its edge), the store changes at once, but the keyboard takes a
// moment. Screens read the store through this view, which can show the earlier state until the keyboard has opened or
// closed.

export const SESSION_HOLD_MAX_MS = 1000;

export type KeyboardDirection = 'up' | 'down';

interface Hold {
  shown: RootState;
  expects: KeyboardDirection;
  queued: Array<() => void>;
  timer: ReturnType<typeof setTimeout>;
}

let realState: (() => RootState) | null = null;
let unsubscribe: (() => void) | null = null;
const subscribers = new Set<() => void>();
const followers = new Set<() => void>();
/** The state of which the screens were last notified. */
let told: RootState | null = null;
let hold: Hold | null = null;
let ownDispatchDepth = 0;
const exitListeners = new Set<() => void>();

const tellSubscribers = () => {
  told = realState?.() ?? null;
  for (const subscriber of [...subscribers]) subscriber();
};

export function heldStoreView(store: TolvoStore): TolvoStore {
  unsubscribe?.();
  if (hold) clearTimeout(hold.timer);
  hold = null;
  subscribers.clear();
  followers.clear();
  realState = store.getState;
  let last = store.getState();
  told = last;
  unsubscribe = store.subscribe(() => {
    const isChange = store.getState() !== last;
    last = store.getState();
    for (const follower of [...followers]) follower();
    if (!hold) {
      if (store.getState() !== told) tellSubscribers();
    }
    // A change that does not come from the composer, such as a sync, must show at once, so it ends the hold.
    else if (ownDispatchDepth === 0 && isChange) releaseSessionHold();
  });
  return {
    ...store,
    getState: () => hold?.shown ?? store.getState(),
    subscribe: (listener: () => void) => {
      subscribers.add(listener);
      return () => subscribers.delete(listener);
    },
  };
}

/**
 * Calls `follower` on each change before the screens are notified, even while they are held on an earlier state. What
 * the follower dispatches reaches the screens together with that change, so each screen is notified only once.
 */
export function beforeScreens(follower: () => void): () => void {
  followers.add(follower);
  return () => void followers.delete(follower);
}

/** Ends the hold, so that the screens show the live state. True when there was a hold. */
export function releaseSessionHold(): boolean {
  if (!hold) return false;
  const ended = hold;
  hold = null;
  clearTimeout(ended.timer);
  try {
    for (const run of ended.queued) run();
  } finally {
    if (realState?.() !== ended.shown) tellSubscribers();
  }
  return true;
}

function armHold(expects: KeyboardDirection, shown: RootState): Hold {
  const armed: Hold = {
    shown,
    expects,
    queued: [],
    timer: setTimeout(() => {
      if (hold === armed) releaseSessionHold();
    }, SESSION_HOLD_MAX_MS),
  };
  hold = armed;
  return armed;
}

/**
 * Calls `run`. While the screens are held on an earlier state, store changes from elsewhere end the hold, but those
 * made by `run` do not.
 */
export function ownSessionDispatches<T>(run: () => T): T {
  ownDispatchDepth++;
  try {
    return run();
  } finally {
    ownDispatchDepth--;
  }
}

/**
 * Calls `edge`, which starts or ends an edit or a draft. With `expects`, the screens keep showing the state from before
 * until the keyboard has moved up or down.
 */
export function sessionEdge<T>(edge: () => T, options?: { expects: KeyboardDirection }): T {
  releaseSessionHold();
  const armed = options && realState ? armHold(options.expects, realState()) : null;
  try {
    return ownSessionDispatches(edge);
  } finally {
    if (armed?.expects === 'down' && hold === armed) for (const listener of [...exitListeners]) listener();
  }
}

/**
 * If the screens are held on an earlier state, ends the hold and calls `run` after they have drawn. Otherwise calls
 * `run` at once. True when `run` had to wait.
 */
export function afterHeldRender(run: () => void): boolean {
  if (!hold) {
    run();
    return false;
  }
  releaseSessionHold();
  setTimeout(run, 0);
  return true;
}

/**
 * For work that must not happen before the screens draw the new state. While they are held on an earlier one, `run`
 * waits for the end of the hold, otherwise it is called at once.
 */
export function whenSessionRenders(run: () => void): void {
  if (hold) hold.queued.push(run);
  else run();
}

export function sessionRenderHeld(): boolean {
  return !!hold;
}

export function keyboardArrived(height: number): void {
  if (hold && (hold.expects === 'up') === height > 0) releaseSessionHold();
}

/** Call when the keyboard has stopped moving, whatever its height. */
export function keyboardLanded(height: number): void {
  keyboardArrived(height);
  releaseSheetBody();
}

export function onHeldExit(listener: () => void): () => void {
  exitListeners.add(listener);
  return () => exitListeners.delete(listener);
}

/**
 * Does nothing. Some animation runtimes write the final values of an animation back into the view tree later, which
 * would have to be deferred here. The runtime of this app does not.
 */
export function keepSettledSyncOutOfTravels(): boolean {
  return false;
}
