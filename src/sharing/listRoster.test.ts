import { expect, test } from 'vitest';
import type { AuthUser } from '../sync/authSlice';
import { EMPTY_ROSTER, rosterForList } from './listRoster';
import type { OwnedShare, SharedWithMeEntry, ShareMember } from './records';

const me: AuthUser = { id: 'me', email: 'me@post.lt', displayName: 'Zoja' };
const member = (userId: string, fields: Partial<ShareMember> = {}) =>
  ({ userId, displayName: userId, status: 'accepted', role: 'editor', ...fields }) as ShareMember;
const owned = (...members: ShareMember[]) => [{ resourceType: 'list', resourceId: 'home', members } as OwnedShare];
const joined = (entry: Partial<SharedWithMeEntry>) => [
  {
    resourceType: 'list',
    resourceId: 'home',
    role: 'editor',
    owner: { userId: 'owner' },
    ...entry,
  } as SharedWithMeEntry,
];
const editor = (userId: string) => ({ userId, displayName: userId, role: 'editor' as const });

test.each([
  { list: 'signed out', from: { me: null, ownedShares: owned(member('ona')) }, ids: [] },
  { list: 'not shared', from: { me }, ids: [] },
  { list: 'nobody accepted yet', from: { me, ownedShares: owned(member('ona', { status: 'pending' })) }, ids: ['me'] },
  {
    list: 'own, without viewers, by name',
    from: { me, ownedShares: owned(member('Rasa'), member('Ona'), member('Ada', { role: 'viewer' }), member('me')) },
    ids: ['me', 'Ona', 'Rasa'],
  },
  {
    list: "another owner's",
    from: { me, sharedWithMe: joined({ members: [editor('Ona'), editor('me')] }) },
    ids: ['me', 'owner', 'Ona'],
  },
  {
    list: 'only viewed',
    from: { me, sharedWithMe: joined({ role: 'viewer', members: [editor('Ona')] }) },
    ids: ['owner', 'Ona'],
  },
])('$list: $ids', ({ from, ids }) => {
  const roster = rosterForList(from, 'home');
  expect(roster.map(({ userId }) => userId)).toEqual(ids);
  if (!ids.length) expect(roster).toBe(EMPTY_ROSTER);
});
