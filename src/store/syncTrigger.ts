import type { Middleware, UnknownAction } from '@reduxjs/toolkit';
import { sharingSeam } from '../seams/sharing';
import { syncSeam } from '../seams/sync';
import type { Duties } from './duties';
import type { RootState } from './state';

/** Schedules the push after the reducers have run, so that the changes to send have been written. */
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
