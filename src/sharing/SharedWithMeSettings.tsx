import { useTranslation } from 'react-i18next';
import { useSelector } from 'react-redux';
import { isolated } from '../lib/bidi';
import { selectSharedWithMe } from '../store/sharingRights';
import { PersonFace } from './FaceLines';
import { displayLabel } from './people';
import { ShareRow } from './ShareRow';
import { SharingPage } from './SharingPage';
import { useResourceNames } from './useResourceNames';

export function SharedWithMeSettings() {
  const { t } = useTranslation();
  const entries = useSelector(selectSharedWithMe);
  const { listName } = useResourceNames();
  return (
    <SharingPage title={t('sharing.sharedWithMe.title')} emptyText={t('sharing.sharedWithMe.empty')}>
      {entries.map((entry) => (
        <ShareRow
          key={entry.memberId}
          share={entry}
          face={<PersonFace person={entry.owner} size={36} />}
          title={
            entry.resourceType === 'note'
              ? t('sharing.sharedWithMe.aNote')
              : listName(entry.resourceId) || t('sharing.sharedWithMe.aList')
          }
          detail={t('sharing.sharedWithMe.ownedBy', {
            name: isolated(displayLabel(entry.owner)) || t('sharing.attribution.someone'),
            role: t(entry.role === 'editor' ? 'sharing.role.editor' : 'sharing.role.viewer'),
          })}
        />
      ))}
    </SharingPage>
  );
}
