import { api } from '../sync/apiClient';
import { completeList } from '../sync/completeAnswer';
import type {
  OwnedShare,
  Person,
  ReorderPolicy,
  ResourceType,
  Role,
  SharedWithMeEntry,
  ShareInvite,
  ShareMember,
} from './records';

// The endpoints of shares and of the user's own list preferences. Each function sends one request and caches nothing.

/** Somebody who can be invited; a recent invitee may be known by address alone. */
export type PersonHit = Person;

/** Identifies the person to invite, by user id if the service knows them, otherwise by e-mail address. */
export type InviteTarget = { userId: string } | { email: string };

export type ListPrefsPatch = Partial<{
  sortKey: string | null;
  color: string | null;
  hiddenFromAll: boolean | null;
  sortMode: string | null;
}>;

const targetFields = (target: InviteTarget) =>
  'userId' in target ? { userId: target.userId } : { email: target.email };

export async function getMyShares(): Promise<OwnedShare[]> {
  return completeList((await api.get('/shares/mine')).data);
}

export async function getInvites(): Promise<ShareInvite[]> {
  return completeList((await api.get('/shares/invites')).data);
}

/** Also returns the user's own list preferences, which the service sends in the same answer. */
export async function getSharedWithMe(): Promise<{ sharedWithMe: SharedWithMeEntry[]; listPrefs: unknown }> {
  const { data, listPrefs } = await api.get('/shares/shared-with-me');
  return { sharedWithMe: completeList(data), listPrefs };
}

export async function createShare(resourceType: ResourceType, resourceId: string): Promise<OwnedShare> {
  const { data } = await api.post('/shares', { resourceType, resourceId });
  if (!data?.share?.id) throw new Error('Share create response missing share.id');
  return { ...data.share, members: data.members ?? [] };
}

export async function updateShare(
  shareId: string,
  { reorderPolicy }: { reorderPolicy: ReorderPolicy },
): Promise<OwnedShare> {
  return (await api.patch(`/shares/${shareId}`, { reorderPolicy })).data;
}

export async function revokeShare(shareId: string): Promise<void> {
  await api.delete(`/shares/${shareId}`);
}

export async function inviteMember(shareId: string, target: InviteTarget, role: Role): Promise<unknown> {
  if (!shareId) throw new Error('inviteMember called without a shareId');
  return (await api.post(`/shares/${shareId}/members`, { ...targetFields(target), role })).data;
}

/** A `canReorder` of null makes the member follow the share's policy again. */
export async function updateMember(
  shareId: string,
  memberId: string,
  { role, canReorder }: { role?: Role; canReorder?: boolean | null },
): Promise<ShareMember> {
  return (await api.patch(`/shares/${shareId}/members/${memberId}`, { role, canReorder })).data;
}

/** Used by the owner to remove somebody, and by a member to leave. */
export async function removeMember(shareId: string, memberId: string): Promise<void> {
  await api.delete(`/shares/${shareId}/members/${memberId}`);
}

export async function acceptInvite(memberId: string): Promise<unknown> {
  return (await api.post(`/shares/invites/${memberId}/accept`)).data;
}

export async function declineInvite(memberId: string): Promise<void> {
  await api.post(`/shares/invites/${memberId}/decline`);
}

export async function getRecentInvitees(): Promise<PersonHit[]> {
  return (await api.get('/shares/recent-invitees')).data ?? [];
}

export async function hideRecentInvitee(target: InviteTarget): Promise<void> {
  await api.post('/shares/recent-invitees/hide', targetFields(target));
}

export async function patchListPrefs(listId: string, patch: ListPrefsPatch): Promise<void> {
  await api.patch(`/lists/${encodeURIComponent(listId)}/prefs`, patch);
}
