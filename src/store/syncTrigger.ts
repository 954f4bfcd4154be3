import type { Middleware, UnknownAction } from '@reduxjs/toolkit';
import type { Duties } from './duties';
import type { RootState } from './state';

interface SyncStarts {
  schedulePush(): void;
  /** Starts the pusher of the user's own list preferences. */
  noteLocalListPrefWrite(): void;
}

let starts: SyncStarts = { schedulePush: () => {}, noteLocalListPrefWrite: () => {} };

export function onLocalChange(handlers: SyncStarts): void {
  starts = handlers;
}

/** Looks at an action after the reducers have run, so that what a push is meant to send has been written. */
export const syncMiddleware =
  (duties: Duties): Middleware<object, RootState> =>
  () =>
  (next) =>
  (action) => {
    const result = next(action);
    const { type, payload } = action as UnknownAction & { payload?: unknown };
    const given = duties.get(type)?.sends;
    const sends = typeof given === 'function' ? given(payload) : given;
    if (sends === 'push') starts.schedulePush();
    else if (sends === 'listPrefs') starts.noteLocalListPrefWrite();
    return result;
  };
