import { StyleSheet, Text } from 'react-native';
import { ROW_BORDER_WIDTH, ROW_CONTENT_INSET } from '../daylist/rowHitTest';
import { useTheme } from '../ui/theme';
import { FONTS, MAX_FONT_MULTIPLIER } from '../ui/typography';

export const HEADER_HEIGHT = 56;

/** The heading of a demo's day, which begins where the boxes of its rows do. */
export function DemoHeading({ children, isHidden }: { children: string; isHidden?: boolean }) {
  const { colors } = useTheme();
  return (
    <Text
      role="heading"
      aria-level={2}
      aria-hidden={isHidden}
      numberOfLines={1}
      maxFontSizeMultiplier={MAX_FONT_MULTIPLIER}
      style={[styles.heading, { color: colors.textPrimary }]}
    >
      {children}
    </Text>
  );
}

const styles = StyleSheet.create({
  heading: {
    position: 'absolute',
    left: ROW_CONTENT_INSET + ROW_BORDER_WIDTH,
    right: ROW_CONTENT_INSET + ROW_BORDER_WIDTH,
    bottom: 4,
    fontFamily: FONTS.display,
    fontSize: 24,
    letterSpacing: -0.5,
    // Some languages write weekdays small, which a heading does not.
    textTransform: 'capitalize',
  },
});
