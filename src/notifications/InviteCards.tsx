import { StyleSheet, View } from 'react-native';
import { InviteRow } from '../sharing/InviteRow';
import { inviteNames } from '../sharing/inviteNames';
import type { ShareInvite } from '../sharing/records';
import { useInviteAnswers } from '../sharing/useInviteAnswers';
import { settingsStyles } from '../ui/settingsParts';
import { useTheme } from '../ui/theme';
import type { NotificationItem } from './records';

interface InviteCardsProps {
  invites: readonly ShareInvite[];
  /** The feed, which names what older invitations are about. */
  rows: readonly NotificationItem[];
}

/** The invitations that wait for an answer, each on a card of its own above the feed. */
export function InviteCards({ invites, rows }: InviteCardsProps) {
  const { colors } = useTheme();
  const { busyId, accept, decline } = useInviteAnswers();
  if (!invites.length) return null;

  const names = inviteNames(rows, invites);
  return (
    <View style={styles.cards}>
      {invites.map((invite) => (
        <View
          key={invite.memberId}
          style={[settingsStyles.card, { backgroundColor: colors.bgRaised, borderColor: colors.line3 }]}
        >
          <InviteRow
            invite={invite}
            name={names.get(invite.shareId)}
            busy={busyId === invite.memberId}
            disabled={busyId !== null}
            onAccept={accept}
            onDecline={decline}
          />
        </View>
      ))}
    </View>
  );
}

const styles = StyleSheet.create({
  cards: { gap: 10, marginBottom: 10 },
});
