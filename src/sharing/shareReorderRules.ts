import type { OwnedShare, ReorderPolicy, ShareMember } from './records';

// Who may change the manual order of a shared list: the owner sets a policy, and exceptions for single editors.

type Policy = ReorderPolicy | null;

export function reorderPolicyOf(share: Pick<OwnedShare, 'reorderPolicy'> | null | undefined): Policy {
  const policy = share?.reorderPolicy;
  return policy === 'everyone' || policy === 'owner' ? policy : null;
}

export function canReorderFor(
  member: Pick<ShareMember, 'role' | 'canReorder'> | null | undefined,
  policy: Policy,
): boolean {
  return member?.role === 'editor' && (member.canReorder ?? policy === 'everyone');
}

/** The `canReorder` to store for a member. Null if the share's policy says the same, so that no exception is needed. */
export function reorderOverrideFor(value: boolean, policy: Policy): boolean | null {
  return value === (policy === 'everyone') ? null : value;
}

export function showsReorderControls(share: OwnedShare | null | undefined): boolean {
  return share?.resourceType === 'list' && share.members.length > 0 && reorderPolicyOf(share) !== null;
}
