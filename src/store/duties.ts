import type { PayloadOf, Plan, SliceActions } from './plans';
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

/** The duties of all actions of a slice. A new action does not pass the type check before it has named its own. */
export function dutiesOf<Actions extends SliceActions>(
  { actions }: { actions: Actions },
  duties: { [Name in keyof Actions]: Duty<PayloadOf<Actions[Name]>> | typeof MEMORY_ONLY },
): Duties {
  const named = new Map<string, Duty>();
  for (const [name, duty] of Object.entries(duties)) if (duty) named.set(actions[name].type, duty as Duty);
  return named;
}
