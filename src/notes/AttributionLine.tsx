import { useTranslation } from 'react-i18next';
import { StyleSheet, Text, View } from 'react-native';
import { displayLabel } from '../sharing/people';
import { UserAvatar } from '../sharing/UserAvatar';
import { useUserResolver } from '../sharing/userResolver';
import { mono, sans } from '../ui/typography';
import { useTheme } from '../ui/useTheme';

interface AttributionLineProps {
  /** The item belongs to a shared list or is shared itself. */
  shared?: boolean;
  authorUserId?: string | null;
  lastEditedByUserId?: string | null;
  /** "full" shows the person's avatar and up to two lines; "compact" is one line of text. */
  variant?: 'full' | 'compact';
}

/** Names the author of a shared item, and its last editor if that is somebody else. */
export function AttributionLine({ shared, authorUserId, lastEditedByUserId, variant }: AttributionLineProps) {
  const { t } = useTranslation();
  const { colors } = useTheme();
  const userOf = useUserResolver();
  const nameOf = (userId: string) => {
    const user = userOf(userId);
    if (user?.isSelf) return t('sharing.attribution.you');
    return displayLabel(user) || t('sharing.attribution.someone');
  };
  const created = authorUserId ? t('sharing.attribution.createdBy', { name: nameOf(authorUserId) }) : null;
  const isOthersEdit = !!lastEditedByUserId && lastEditedByUserId !== authorUserId;
  const edited = isOthersEdit ? t('sharing.attribution.editedBy', { name: nameOf(lastEditedByUserId) }) : null;
  if (!shared || !(created || edited)) return null;

  if (variant !== 'full') {
    return (
      <Text numberOfLines={1} style={[mono(11), { color: colors.textMute }]}>
        {edited ?? created}
      </Text>
    );
  }
  const person = userOf(lastEditedByUserId || authorUserId);
  return (
    <View style={styles.row}>
      <UserAvatar
        uri={person?.avatarUrl}
        displayName={person?.displayName}
        username={person?.username}
        email={person?.email}
        size={28}
        color={colors.accentBlue ?? colors.red}
      />
      <View style={styles.lines}>
        {created && (
          <Text numberOfLines={1} style={[sans(13, '500'), { color: colors.textSecondary ?? colors.textMute }]}>
            {created}
          </Text>
        )}
        {edited && (
          <Text numberOfLines={1} style={[mono(11), styles.edited, { color: colors.textMute }]}>
            {edited}
          </Text>
        )}
      </View>
    </View>
  );
}

const styles = StyleSheet.create({
  row: { flexDirection: 'row', alignItems: 'center' },
  lines: { flex: 1, marginLeft: 10 },
  edited: { marginTop: 1 },
});
