import type { Reducer, UnknownAction } from '@reduxjs/toolkit';
import type { RootState, TolvoStore } from './state';

/**
 * Writes what an action has changed, based on the state before and after it: first the rows, then the change-log entry,
 * then counters and the badge. It also runs if the state stayed the same. Nothing awaits its writes.
 */
export type Plan<Payload = any> = (payload: Payload, before: RootState, after: RootState) => void;

export type SliceActions = Record<string, { (...args: any): { payload: unknown }; type: string }>;
export type PayloadOf<Creator extends SliceActions[string]> = ReturnType<Creator>['payload'];

/** Plans for effects that stay on this device, such as animations. Actions that write user data have duties instead. */
export function plansOf<Actions extends SliceActions>(
  { actions }: { actions: Actions },
  plans: { [Name in keyof Actions]?: Plan<PayloadOf<Actions[Name]>> },
): ReadonlyMap<string, Plan> {
  return new Map(Object.entries(plans).map(([name, plan]) => [actions[name].type, plan as Plan]));
}

interface Note {
  plan: Plan;
  payload: unknown;
  before: RootState;
  after: RootState;
}

/**
 * Runs the plans of all slices. `note` wraps the reducers and records which plans are due. `attach` must be the store's
 * first subscription: the writes then start before any screen hears of the change, and in the order of the actions,
 * even when a subscriber dispatches one.
 */
export function createPlanRunner(plans: ReadonlyMap<string, Plan>) {
  const noted: Note[] = [];
  let working = false;

  const note =
    (reducer: Reducer<RootState>): Reducer<RootState> =>
    (before, action: UnknownAction) => {
      const after = reducer(before, action);
      const plan = plans.get(action.type);
      if (plan && before) noted.push({ plan, payload: (action as { payload?: unknown }).payload, before, after });
      return after;
    };

  const workOff = () => {
    if (working) return;
    working = true;
    try {
      for (let next = noted.shift(); next; next = noted.shift()) {
        try {
          next.plan(next.payload, next.before, next.after);
        } catch (error) {
          // One failing plan must not keep the writes of the following actions back.
          console.error('[store] plan failed', error);
        }
      }
    } finally {
      working = false;
    }
  };

  return { note, attach: (store: TolvoStore) => store.subscribe(workOff) };
}
