import { StyleSheet, View } from 'react-native';
import type { ShareInvite } from '../sharing/records';
import { useInviteRows } from '../sharing/useInviteRows';
import { settingsStyles } from '../ui/settingsParts';
import { useTheme } from '../ui/useTheme';
import type { NotificationItem } from './records';

interface InviteCardsProps {
  invites: readonly ShareInvite[];
  /** The feed's notifications. Older invitations lack the name of the list or note; their notifications have it. */
  rows: readonly NotificationItem[];
}

/** The invitations that wait for an answer, each on a card of its own above the feed. */
export function InviteCards({ invites, rows }: InviteCardsProps) {
  const { colors } = useTheme();
  const inviteRows = useInviteRows(invites, rows);
  if (!invites.length) return null;

  return (
    <View style={styles.cards}>
      {inviteRows.map((row) => (
        <View
          key={row.key}
          style={[settingsStyles.card, { backgroundColor: colors.bgRaised, borderColor: colors.line3 }]}
        >
          {row}
        </View>
      ))}
    </View>
  );
}

const styles = StyleSheet.create({
  cards: { gap: 10, marginBottom: 10 },
});
