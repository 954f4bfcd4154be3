import { Pressable, ScrollView, StyleSheet, Text, View } from 'react-native';
import { mono, TRACKING } from '../ui/typography';
import { useTheme } from '../ui/useTheme';
import { FaceLines, PersonFace } from './FaceLines';
import { contactKey } from './inviteContacts';
import { displayLabel, displaySecondary } from './people';
import type { PersonHit } from './sharesApi';

const SCROLLED_HEIGHT = 280;

interface ResultSectionProps {
  title: string;
  people: readonly PersonHit[];
  /** Lets a long list scroll within a box of its own, so that the rest of the form stays near. */
  isScrolled?: boolean;
  onPick(person: PersonHit): void;
  onHold?(person: PersonHit): void;
}

/** Lets Delete and Backspace do what a long press does. Enter cannot: it presses at once, however long it is held. */
const heldByKey = (hold: () => void) =>
  ({
    onKeyDown: ({ key }: { key: string }) => {
      if (key === 'Delete' || key === 'Backspace') hold();
    },
  }) as object;

/** People to choose from; nothing at all when there are none. */
export function ResultSection({ title, people, isScrolled = false, onPick, onHold }: ResultSectionProps) {
  const { colors } = useTheme();
  if (!people.length) return null;
  const rows = people.map((person) => (
    <View key={contactKey(person)} {...(onHold && heldByKey(() => onHold(person)))}>
      <Pressable
        role="button"
        onPress={() => onPick(person)}
        onLongPress={onHold && (() => onHold(person))}
        style={({ pressed }) => [styles.row, pressed && { backgroundColor: colors.highlight }]}
      >
        <FaceLines
          face={<PersonFace person={person} size={28} />}
          title={displayLabel(person)}
          detail={displaySecondary(person)}
        />
      </Pressable>
    </View>
  ));
  return (
    <View role="group" aria-label={title}>
      <Text style={[mono(10, '500'), styles.title, { color: colors.textMute }]}>{title}</Text>
      {isScrolled ? (
        <ScrollView style={styles.scroller} keyboardShouldPersistTaps="handled" nestedScrollEnabled>
          {rows}
        </ScrollView>
      ) : (
        rows
      )}
    </View>
  );
}

const styles = StyleSheet.create({
  title: { letterSpacing: TRACKING.wider, textTransform: 'uppercase', paddingBottom: 4 },
  scroller: { maxHeight: SCROLLED_HEIGHT, flexGrow: 0 },
  row: { paddingVertical: 8, borderRadius: 8 },
});
