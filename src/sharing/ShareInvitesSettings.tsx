import { useMemo } from 'react';
import { useTranslation } from 'react-i18next';
import { useSelector } from 'react-redux';
import { selectSharingInvites } from '../store/sharingRights';
import type { RootState } from '../store/state';
import { InviteRow } from './InviteRow';
import { inviteNames } from './inviteNames';
import { SharingPage } from './SharingPage';
import { useInviteAnswers } from './useInviteAnswers';

/** The invitations that wait for the user's answer. */
export function ShareInvitesSettings() {
  const { t } = useTranslation();
  const invites = useSelector(selectSharingInvites);
  const items = useSelector((state: RootState) => state.notifications.items);
  const names = useMemo(() => inviteNames(items, invites), [items, invites]);
  const { busyId, accept, decline } = useInviteAnswers();
  return (
    <SharingPage title={t('sharing.invites.title')} emptyText={t('sharing.invites.empty')}>
      {invites.map((invite) => (
        <InviteRow
          key={invite.memberId}
          invite={invite}
          name={names.get(invite.shareId)}
          busy={busyId === invite.memberId}
          disabled={busyId !== null}
          onAccept={accept}
          onDecline={decline}
        />
      ))}
    </SharingPage>
  );
}
