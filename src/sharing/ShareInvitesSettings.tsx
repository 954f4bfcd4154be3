import { useTranslation } from 'react-i18next';
import { useSelector } from 'react-redux';
import { selectSharingInvites } from '../store/sharingRights';
import type { RootState } from '../store/state';
import { SharingPage } from './SharingPage';
import { useInviteRows } from './useInviteRows';

export function ShareInvitesSettings() {
  const { t } = useTranslation();
  const invites = useSelector(selectSharingInvites);
  const feed = useSelector((state: RootState) => state.notifications.items);
  const rows = useInviteRows(invites, feed);
  return (
    <SharingPage title={t('sharing.invites.title')} emptyText={t('sharing.invites.empty')}>
      {rows}
    </SharingPage>
  );
}
