import type { NotificationItem } from '../notifications/records';
import type { ShareInvite } from './records';

type WaitingInvite = Pick<ShareInvite, 'shareId' | 'resourceName'>;
type NamingItem = Pick<NotificationItem, 'type' | 'body' | 'data'>;

/**
 * The names of shared lists and notes, by share id. A name in the invitation itself has priority, even an empty one.
 * Otherwise the name is taken from the invitation's notification.
 */
export function inviteNames(
  items: readonly NamingItem[],
  invites: readonly WaitingInvite[],
): ReadonlyMap<string, string> {
  const names = new Map<string, string>();
  const listed = new Set<string>();
  for (const { shareId, resourceName } of invites) {
    if (!shareId || resourceName === undefined) continue;
    listed.add(shareId);
    const name = resourceName?.trim();
    if (name) names.set(shareId, name);
  }
  for (const { type, body, data } of items) {
    const shareId = data?.shareId;
    if (type === 'share_invite' && shareId && body && !listed.has(shareId) && !names.has(shareId))
      names.set(shareId, body);
  }
  return names;
}

export function pendingShareIds(invites: readonly WaitingInvite[]): ReadonlySet<string> {
  return new Set(invites.map(({ shareId }) => shareId).filter(Boolean));
}
