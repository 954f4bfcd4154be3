import { useMemo } from 'react';
import { InviteRow } from './InviteRow';
import { inviteNames } from './inviteNames';
import type { ShareInvite } from './records';
import { useInviteAnswers } from './useInviteAnswers';

/** One row for each invitation. The notifications in `feed` supply the names that invitations lack. */
export function useInviteRows(invites: readonly ShareInvite[], feed: Parameters<typeof inviteNames>[0]) {
  const names = useMemo(() => inviteNames(feed, invites), [feed, invites]);
  const { busyId, accept, decline } = useInviteAnswers();
  return invites.map((invite) => (
    <InviteRow
      key={invite.memberId}
      invite={invite}
      name={names.get(invite.shareId)}
      busy={busyId === invite.memberId}
      disabled={busyId !== null}
      onAccept={accept}
      onDecline={decline}
    />
  ));
}
