import type { ReactNode } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { mono, sans } from '../ui/typography';
import { useTheme } from '../ui/useTheme';
import type { Person } from './records';
import { UserAvatar } from './UserAvatar';

/** A person's avatar. Without a picture it is blue, unlike that of the signed-in user. */
export function PersonFace({ person, size }: { person: Person | null | undefined; size: number }) {
  const { colors } = useTheme();
  return (
    // Hidden from screen readers: the name beside it says who this is.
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
  /** Shown at the right edge, after the texts. */
  children?: ReactNode;
}

/** The content of a row about a person: the avatar, a title, and an optional second line. */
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
  /** Keeps the text next to the avatar, even a name that is written from right to left. */
  line: { textAlign: 'left' },
});
