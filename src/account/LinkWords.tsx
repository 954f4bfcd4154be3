import { StyleSheet, Text } from 'react-native';
import { FONTS, MAX_FONT_MULTIPLIER, sans } from '../ui/typography';
import { useTheme } from '../ui/useTheme';

interface LinkWordsProps {
  title: string;
  text?: string;
  /** Whether the text reports a failure. */
  isAlert?: boolean;
}

/** The title and the first text of a page about linking a device. */
export function LinkWords({ title, text, isAlert = false }: LinkWordsProps) {
  const { colors } = useTheme();
  return (
    <>
      <Text
        role="heading"
        aria-level={1}
        maxFontSizeMultiplier={MAX_FONT_MULTIPLIER}
        style={[styles.title, { color: colors.text }]}
      >
        {title}
      </Text>
      <Text role={isAlert ? 'alert' : undefined} style={[styles.text, { color: colors.textDim }]}>
        {text}
      </Text>
    </>
  );
}

const styles = StyleSheet.create({
  title: { fontFamily: FONTS.display, fontSize: 26, textAlign: 'center' },
  text: { ...sans(15), lineHeight: 21, textAlign: 'center', marginBottom: 8 },
});
