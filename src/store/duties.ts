import type { Plan } from './plans';
import type { Rights } from './rights';

/**
 * What goes out because of an action: a push of the change log, the user's own list preferences, or nothing. An entry
 * that waits leaves with the next push, whatever starts it.
 */
export type Sends = 'push' | 'listPrefs' | 'waits' | 'nothing';

/** What an action does beyond the memory of its slice. */
export interface Duty<Payload = any> {
  /** Who may do it. The viewer gate asks before the reducer runs. */
  rights: Rights<Payload>;
  writes: Plan<Payload>;
  sends: Sends | ((payload: Payload) => Sends);
}

/** For an action that changes nothing but memory. */
export const MEMORY_ONLY = null;

export type Duties = ReadonlyMap<string, Duty>;

type ActionsOf<Slice extends string> = Record<
  string,
  { (...args: any): { payload: unknown }; type: `${Slice}/${string}` }
>;

/** The duties of all actions of a slice. A new action does not pass the type check before it has named its own. */
export function dutiesOf<Slice extends string, Actions extends ActionsOf<Slice>>(
  slice: { name: Slice; actions: Actions },
  duties: { [Name in keyof Actions]: Duty<ReturnType<Actions[Name]>['payload']> | typeof MEMORY_ONLY },
): Duties {
  const named = new Map<string, Duty>();
  for (const [name, duty] of Object.entries(duties)) if (duty) named.set(`${slice.name}/${name}`, duty as Duty);
  return named;
}
