import { StyleSheet, Text } from 'react-native';
import { contentLeft } from '../daylist/rowMetrics';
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
    left: contentLeft(),
    right: contentLeft(),
    bottom: 4,
    fontFamily: FONTS.display,
    fontSize: 24,
    letterSpacing: -0.5,
    // Some languages write weekdays small, which a heading does not.
    textTransform: 'capitalize',
  },
});
