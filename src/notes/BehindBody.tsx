import { useEffect } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { sans } from '../ui/typography';
import { FONT_SIZE, LINE_FRAGMENT_PADDING, TEXT_INSET_BOTTOM, TEXT_INSET_TOP, TEXT_INSET_X } from './bodyMetrics';

/** Addressed to developers, so it is not translated. */
const BEHIND_BODY_NOTICE =
  'The installed app is older than its own logic: build it again to read and edit this note’s text here.';

let warned = false;

/** Replaces the body of a note when the native editor is missing or too old. */
export function BehindBody({ fontSize = FONT_SIZE, color }: { fontSize?: number; color?: string }) {
  useEffect(() => {
    if (!warned) console.warn(`[TolvoNoteEditor] ${BEHIND_BODY_NOTICE}`);
    warned = true;
  }, []);
  return (
    <View style={styles.block}>
      <Text style={[sans(fontSize), color ? { color } : null]}>{BEHIND_BODY_NOTICE}</Text>
    </View>
  );
}

const styles = StyleSheet.create({
  block: {
    width: '100%',
    paddingTop: TEXT_INSET_TOP,
    paddingBottom: TEXT_INSET_BOTTOM,
    paddingHorizontal: TEXT_INSET_X + LINE_FRAGMENT_PADDING,
  },
});
