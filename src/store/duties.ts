import type { PayloadOf, Plan, SliceActions } from './plans';
import type { Rights } from './rights';

/**
 * What is sent after an action: the change log (`push`), the user's own list preferences, or nothing. With `waits` the
 * action starts no push by itself, and its log entry goes with the next one.
 */
export type Sends = 'push' | 'listPrefs' | 'waits' | 'nothing';

/** What an action does besides changing its slice of the store. */
export interface Duty<Payload = any> {
  /** Who may dispatch the action. The viewer gate checks this before the reducer runs. */
  rights: Rights<Payload>;
  writes: Plan<Payload>;
  sends: Sends | ((payload: Payload) => Sends);
}

/** Marks an action that only changes the store, without writing or sending anything. */
export const MEMORY_ONLY = null;

export type Duties = ReadonlyMap<string, Duty>;

/** The duties of a slice's actions. The type check fails for an action without an entry. */
export function dutiesOf<Actions extends SliceActions>(
  { actions }: { actions: Actions },
  duties: { [Name in keyof Actions]: Duty<PayloadOf<Actions[Name]>> | typeof MEMORY_ONLY },
): Duties {
  const named = new Map<string, Duty>();
  for (const [name, duty] of Object.entries(duties)) if (duty) named.set(actions[name].type, duty as Duty);
  return named;
}
