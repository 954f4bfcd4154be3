import { memo, useEffect } from 'react';
import { useTranslation } from 'react-i18next';
import { type StyleProp, StyleSheet, Text, View, type ViewStyle } from 'react-native';
import { normalizeAssigneeIds } from '../db/assignees';
import { useTheme } from '../ui/theme';
import { mono, TABULAR } from '../ui/typography';
import { displayLabel } from './people';
import { UserAvatar } from './UserAvatar';
import { askForUnknownAssignee } from './unknownAssignees';
import { useUserResolver } from './userResolver';

export const MAX_AVATAR_DISCS = 3;
const RING = 1;
const OVERLAP = 6;

export interface AssigneeAvatarsProps {
  /** A list of ids, or its JSON text. */
  userIds: readonly string[] | string | null | undefined;
  size?: number;
  style?: StyleProp<ViewStyle>;
}

/** The people a task is assigned to: the first few as a stack, the others as a number. */
export const AssigneeAvatars = memo(function AssigneeAvatars({ userIds, size = 20, style }: AssigneeAvatarsProps) {
  const { t } = useTranslation();
  const { colors } = useTheme();
  const userOf = useUserResolver();
  const ids = normalizeAssigneeIds(userIds);
  const hasUnknown = ids.some((id) => !userOf(id));
  useEffect(() => {
    if (hasUnknown) askForUnknownAssignee();
  }, [hasUnknown]);
  if (!ids.length) return null;

  const shown = ids.slice(0, MAX_AVATAR_DISCS);
  const others = ids.length - shown.length;
  const names = shown
    .map((id) => displayLabel(userOf(id)))
    .filter(Boolean)
    .join(', ');
  const name = others ? `${names} +${others}` : names;
  const label = names ? t('assign.assignedToA11y', { name }) : t('assign.assignedToUnknownA11y');
  const ring = { borderColor: colors.background, borderRadius: (size + 2 * RING) / 2 };
  return (
    <View accessible role="img" aria-label={label} style={[styles.group, style]}>
      {shown.map((id, index) => {
        const user = userOf(id);
        const place = { marginLeft: index ? -OVERLAP : 0, zIndex: shown.length - index };
        return (
          <View key={id} style={[styles.disc, ring, place]}>
            <UserAvatar
              uri={user?.avatarUrl}
              displayName={user?.displayName}
              username={user?.username}
              email={user?.email}
              size={size}
            />
          </View>
        );
      })}
      {others > 0 && (
        <Text numberOfLines={1} style={[mono(12), TABULAR, styles.others, { color: colors.textSecondary }]}>
          +{others}
        </Text>
      )}
    </View>
  );
});

const styles = StyleSheet.create({
  group: { flexDirection: 'row', alignItems: 'center', marginLeft: 8 },
  disc: { borderWidth: RING },
  others: { marginLeft: 3 },
});
