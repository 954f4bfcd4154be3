import { createSelector } from '@reduxjs/toolkit';
import { useSelector } from 'react-redux';
import type { RootState } from '../store/state';
import type { OwnedShare, Person, SharedWithMeEntry } from './records';

// The people whom a task of a list can be assigned to: those who may edit the list, the signed-in user first.

export interface RosterMember {
  /** In upper or lower case, as the service sends it. Assignee ids are always in lower case. */
  userId: string;
  displayName: string | null;
  username: string | null;
  email: string | null;
  avatarUrl: string | null;
  role: string;
  isSelf: boolean;
  isOwner: boolean;
}

/** Always the same empty list, so that selectors that return it cause no render. */
export const EMPTY_ROSTER = Object.freeze([]) as unknown as RosterMember[];

type Me = RootState['auth']['user'];
type Id = string | null | undefined;

interface ListShare {
  ownedShare: OwnedShare | null;
  sharedEntry: SharedWithMeEntry | null;
}

function findListShare(
  ownedShares: readonly OwnedShare[] | null | undefined,
  sharedWithMe: readonly SharedWithMeEntry[] | null | undefined,
  listId: Id,
): ListShare {
  const isOfList = (share: { resourceType: string; resourceId: string }) =>
    share.resourceType === 'list' && share.resourceId === listId;
  const ownedShare = (listId && ownedShares?.find(isOfList)) || null;
  const sharedEntry = (listId && !ownedShare && sharedWithMe?.find(isOfList)) || null;
  return { ownedShare, sharedEntry };
}

const sortName = ({ displayName, username, email }: RosterMember) => displayName || username || email || '';

const compareMembers = (a: RosterMember, b: RosterMember) =>
  Number(b.isSelf) - Number(a.isSelf) ||
  Number(b.isOwner) - Number(a.isOwner) ||
  sortName(a).localeCompare(sortName(b));

function buildRoster({ me, ownedShare, sharedEntry }: { me: Me } & ListShare): RosterMember[] {
  if (!me?.id || (!ownedShare && !sharedEntry)) return EMPTY_ROSTER;

  const members = new Map<string, RosterMember>();
  const add = (person: Person, standing: Pick<RosterMember, 'role' | 'isSelf' | 'isOwner'>) => {
    const { userId, displayName, username, email, avatarUrl } = person;
    if (!userId || members.has(userId)) return;
    members.set(userId, {
      userId,
      displayName: displayName ?? null,
      username: username ?? null,
      email: email ?? null,
      avatarUrl: avatarUrl ?? null,
      ...standing,
    });
  };
  const self: Person = { ...me, userId: me.id };

  if (ownedShare) {
    add(self, { role: 'owner', isSelf: true, isOwner: true });
    for (const member of ownedShare.members ?? [])
      if (member?.status === 'accepted' && member.role !== 'viewer')
        add(member, { role: member.role, isSelf: false, isOwner: false });
  } else if (sharedEntry) {
    const { role, owner, members: others } = sharedEntry;
    if (role !== 'viewer') add(self, { role, isSelf: true, isOwner: false });
    if (owner) add(owner, { role: 'owner', isSelf: owner.userId === me.id, isOwner: true });
    for (const member of others ?? [])
      if (member && member.role !== 'viewer')
        add({ ...member, email: null }, { role: member.role, isSelf: member.userId === me.id, isOwner: false });
  }
  return members.size ? [...members.values()].sort(compareMembers) : EMPTY_ROSTER;
}

export function rosterForList(
  {
    me,
    ownedShares,
    sharedWithMe,
  }: { me: Me; ownedShares?: readonly OwnedShare[]; sharedWithMe?: readonly SharedWithMeEntry[] },
  listId: Id,
): RosterMember[] {
  return buildRoster({ me, ...findListShare(ownedShares, sharedWithMe, listId) });
}

/** Memoized, since callers compare the people by reference. */
const selectAssignableMembers: (state: RootState, listId: Id) => RosterMember[] = createSelector(
  [
    (state: RootState) => state.auth?.user,
    (state: RootState) => state.sharing?.ownedShares,
    (state: RootState) => state.sharing?.sharedWithMe,
    (_state: RootState, listId: Id) => listId,
  ],
  (me, ownedShares, sharedWithMe, listId) =>
    listId ? rosterForList({ me, ownedShares, sharedWithMe }, listId) : EMPTY_ROSTER,
);

export function useAssignableMembers(listId: Id): RosterMember[] {
  return useSelector((state: RootState) => selectAssignableMembers(state, listId));
}
