export type ResourceType = 'list' | 'note';
export type Role = 'viewer' | 'editor';
export type ReorderPolicy = 'everyone' | 'owner';
export type MemberStatus = 'pending' | 'accepted' | 'declined' | 'revoked' | 'left';

export interface Person {
  userId?: string | null;
  displayName?: string | null;
  /** Without "@". */
  username?: string | null;
  email?: string | null;
  avatarUrl?: string | null;
}

export interface ShareMember extends Person {
  id: string;
  status: MemberStatus;
  role: Role;
  /** The member's own exception to the share's policy; null follows the policy. */
  canReorder: boolean | null;
}

export interface OwnedShare {
  id: string;
  resourceType: ResourceType;
  resourceId: string;
  reorderPolicy: ReorderPolicy;
  members: ShareMember[];
}

export interface SharedWithMeEntry {
  shareId: string;
  /** The signed-in user's own membership; leaving removes it. */
  memberId: string;
  resourceType: ResourceType;
  resourceId: string;
  owner: Person;
  role: Role;
  /** False when only the owner may change the order. */
  canReorder?: boolean | null;
  members: Array<Person & { role: Role }>;
}

export interface ShareInvite {
  memberId: string;
  shareId: string;
  resourceType: ResourceType;
  resourceId: string;
  role: Role;
  invitedBy: Person;
  resourceName?: string | null;
}
