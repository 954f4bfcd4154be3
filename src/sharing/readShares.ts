import { isRecord } from '../lib/keyed';
import type { OwnedShare, SharedWithMeEntry, ShareInvite, ShareMember } from './records';

// Shares as the service sends them, and as the phone keeps them for its next start. What the screens count on is there
// afterwards: a single damaged entry would otherwise keep the app from starting ever again.

/** Of a share or a person: all of them text, save one. */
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
