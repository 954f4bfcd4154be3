import type { TFunction } from 'i18next';
import { useTranslation } from 'react-i18next';
import { StyleSheet, View } from 'react-native';
import { useSelector } from 'react-redux';
import { selectOwnedShares } from '../store/sharingRights';
import { ShareIcon } from '../ui/icons';
import { useTheme } from '../ui/useTheme';
import type { MemberStatus, OwnedShare } from './records';
import { ShareRow } from './ShareRow';
import { SharingPage } from './SharingPage';
import { useResourceNames } from './useResourceNames';

/** How many people have joined the share, and how many have yet to answer. */
function peopleIn({ members }: OwnedShare, t: TFunction): string {
  const count = (status: MemberStatus) => members.filter((member) => member.status === status).length;
  const [joined, asked] = [count('accepted'), count('pending')];
  const parts = [
    joined > 0 && t('sharing.sharedByMe.memberCount', { count: joined }),
    asked > 0 && t('sharing.sharedByMe.pendingCount', { count: asked }),
  ].filter(Boolean);
  return parts.length ? parts.join(' · ') : t('sharing.sharedByMe.noMembers');
}

function ShareFace() {
  const { colors } = useTheme();
  return (
    <View style={[styles.face, { backgroundColor: colors.surfaceSecondary }]}>
      <ShareIcon size={16} color={colors.textDim} />
    </View>
  );
}

export function SharedByMeSettings() {
  const { t } = useTranslation();
  const shares = useSelector(selectOwnedShares);
  const { listName, noteTitle } = useResourceNames();
  return (
    <SharingPage title={t('sharing.sharedByMe.title')} emptyText={t('sharing.sharedByMe.empty')}>
      {shares.map((share) => (
        <ShareRow
          key={share.id}
          share={share}
          face={<ShareFace />}
          title={
            share.resourceType === 'note'
              ? noteTitle(share.resourceId) || t('sharing.sharedByMe.aNote')
              : listName(share.resourceId) || t('sharing.sharedByMe.aList')
          }
          detail={peopleIn(share, t)}
        />
      ))}
    </SharingPage>
  );
}

const styles = StyleSheet.create({
  face: { width: 36, height: 36, borderRadius: 18, alignItems: 'center', justifyContent: 'center' },
});
