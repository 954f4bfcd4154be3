import type { Middleware, UnknownAction } from '@reduxjs/toolkit';
import { sharingSeam } from '../seams/sharing';
import { syncSeam } from '../seams/sync';
import type { Duties } from './duties';
import type { RootState } from './state';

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
    if (sends === 'push') syncSeam.call.schedulePush();
    else if (sends === 'listPrefs') sharingSeam.call.noteLocalListPrefWrite();
    return result;
  };
