import { createSelector } from '@reduxjs/toolkit';
import { useSelector } from 'react-redux';
import type { RootState } from '../store/state';
import type { OwnedShare, Person, SharedWithMeEntry } from './records';

/** A person whom the store knows. */
export interface ResolvedUser {
  displayName: string | null;
  username: string | null;
  email: string | null;
  avatarUrl: string | null;
  isSelf: boolean;
}

export type UserLookup = (userId: string | null | undefined) => ResolvedUser | null;

type Me = RootState['auth']['user'];

function toResolved({ displayName, username, email, avatarUrl }: Person, isSelf = false): ResolvedUser {
  return {
    displayName: displayName ?? null,
    username: username ?? null,
    email: email ?? null,
    avatarUrl: avatarUrl ?? null,
    isSelf,
  };
}

/** Members of somebody else's share come without an e-mail address, so any other record of a person wins. */
export function buildUserLookup(
  me: Me,
  ownedShares: readonly OwnedShare[],
  sharedWithMe: readonly SharedWithMeEntry[],
): UserLookup {
  const users = new Map<string, ResolvedUser>();
  if (me?.id) users.set(me.id, toResolved(me, true));
  for (const { members } of ownedShares)
    for (const member of members) if (member.userId) users.set(member.userId, toResolved(member));
  for (const { owner, members } of sharedWithMe) {
    if (owner?.userId) users.set(owner.userId, toResolved(owner));
    for (const member of members ?? [])
      if (member.userId && !users.has(member.userId)) users.set(member.userId, toResolved({ ...member, email: null }));
  }
  return (userId) => (userId && users.get(userId)) || null;
}

/** Memoized, so that the function changes only when the people do. */
const selectUserLookup: (state: RootState) => UserLookup = createSelector(
  [
    (state: RootState) => state.auth.user,
    (state: RootState) => state.sharing.ownedShares,
    (state: RootState) => state.sharing.sharedWithMe,
  ],
  buildUserLookup,
);

export function useUserResolver(): UserLookup {
  return useSelector(selectUserLookup);
}
