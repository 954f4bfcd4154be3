import type { UnknownAction } from '@reduxjs/toolkit';
import type { RootState, TolvoStore } from './state';

// This file imports no slice, to avoid import cycles: everything reads the store, and its slices import nearly
// everything.

let store: TolvoStore | null = null;
let view: TolvoStore | null = null;

export function provideStore(built: TolvoStore, heldView: TolvoStore): void {
  store = built;
  view = heldView;
}

/**
 * The live state, even while the screens still show an earlier one (see `heldView`). An empty record if there is no
 * store yet.
 */
export function getState(): RootState {
  if (!store) {
    console.error('Store not ready yet');
    return {} as RootState;
  }
  return store.getState();
}

/** Undefined before the store exists. */
export function getStore(): TolvoStore | undefined {
  if (!store) {
    console.error('[getStore] Store not ready yet');
    return undefined;
  }
  return store;
}

/** Undefined if there is no store yet, or if the viewer gate refused the action because the user may not do it. */
export function dispatch<Action extends UnknownAction>(action: Action): Action | undefined {
  return getStore()?.dispatch(action);
}

/**
 * The view of the store that screens read (see `heldView`). While the composer opens or closes, it can still show an
 * earlier state.
 */
export function getStoreView(): TolvoStore | undefined {
  if (!view) {
    console.error('[getStoreView] Store not ready yet');
    return undefined;
  }
  return view;
}
