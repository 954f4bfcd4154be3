import type { ReactNode } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { mono, sans } from '../ui/typography';
import { useTheme } from '../ui/useTheme';
import type { Person } from './records';
import { UserAvatar } from './UserAvatar';

/** People beside the signed-in user are drawn in blue. */
export function PersonFace({ person, size }: { person: Person | null | undefined; size: number }) {
  const { colors } = useTheme();
  return (
    // The name beside it says who this is.
    <View aria-hidden>
      <UserAvatar
        uri={person?.avatarUrl}
        displayName={person?.displayName}
        username={person?.username}
        email={person?.email}
        size={size}
        color={colors.accentBlue ?? colors.red}
      />
    </View>
  );
}

interface FaceLinesProps {
  face: ReactNode;
  title: string;
  detail?: string;
  /** What follows at the right edge. */
  children?: ReactNode;
}

/** The inside of a row about somebody: a face, one line, and one more below it. */
export function FaceLines({ face, title, detail, children }: FaceLinesProps) {
  const { colors } = useTheme();
  return (
    <View style={styles.row}>
      {face}
      <View style={styles.lines}>
        <Text numberOfLines={1} style={[sans(15, '500'), styles.line, { color: colors.text }]}>
          {title}
        </Text>
        {!!detail && (
          <Text numberOfLines={1} style={[mono(11), styles.line, { color: colors.textMute }]}>
            {detail}
          </Text>
        )}
      </View>
      {children}
    </View>
  );
}

const styles = StyleSheet.create({
  row: { flexDirection: 'row', alignItems: 'center', gap: 12 },
  lines: { flex: 1, gap: 2 },
  /** Beside the face, also for a name that is read from right to left. */
  line: { textAlign: 'left' },
});
