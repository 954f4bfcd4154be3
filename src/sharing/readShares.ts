import { isRecord } from '../lib/keyed';
import type { OwnedShare, SharedWithMeEntry, ShareInvite, ShareMember } from './records';

// Checks shares from the service and from the copy stored on the phone. Fields of a wrong type are left out, and people
// are always a list: otherwise a single damaged entry could make the app crash at every start.

/** The fields of a share or a person that have the right type: text, except for `canReorder`. */
function fieldsOf(record: unknown): any {
  if (!isRecord(record)) return {};
  const fits = ([name, value]: [string, unknown]) =>
    value === null || typeof value === (name === 'canReorder' ? 'boolean' : 'string');
  return Object.fromEntries(Object.entries(record).filter(fits));
}

const peopleOf = (people: unknown) => (Array.isArray(people) ? people.filter(isRecord).map(fieldsOf) : []);

export const readMember = (member: unknown): ShareMember => fieldsOf(member);

export const readOwnedShare = (share: { members?: unknown }): OwnedShare => ({
  ...fieldsOf(share),
  members: peopleOf(share.members),
});

export const readJoinedShare = (share: { owner?: unknown; members?: unknown }): SharedWithMeEntry => ({
  ...fieldsOf(share),
  owner: fieldsOf(share.owner),
  members: peopleOf(share.members),
});

export const readInvite = (invite: { invitedBy?: unknown }): ShareInvite => ({
  ...fieldsOf(invite),
  invitedBy: fieldsOf(invite.invitedBy),
});
