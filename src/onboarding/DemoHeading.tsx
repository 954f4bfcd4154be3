import { StyleSheet, Text } from 'react-native';
import { contentLeft } from '../daylist/rowMetrics';
import { getWeekdayName } from '../lib/dates';
import { FONTS, MAX_FONT_MULTIPLIER } from '../ui/typography';
import { useTheme } from '../ui/useTheme';

export const HEADER_HEIGHT = 56;

/** The heading of a demo's day, aligned with the checkboxes of its rows. */
export function DemoHeading({ children, hidden }: { children: string; hidden?: boolean }) {
  const { colors } = useTheme();
  return (
    <Text
      role="heading"
      aria-level={2}
      aria-hidden={hidden}
      numberOfLines={1}
      maxFontSizeMultiplier={MAX_FONT_MULTIPLIER}
      style={[styles.heading, { color: colors.textPrimary }]}
    >
      {children}
    </Text>
  );
}

export const DayName = ({ weekday, hidden }: { weekday: number; hidden?: boolean }) => (
  <DemoHeading hidden={hidden}>{getWeekdayName(weekday)}</DemoHeading>
);

const styles = StyleSheet.create({
  heading: {
    position: 'absolute',
    left: contentLeft(),
    right: contentLeft(),
    bottom: 4,
    fontFamily: FONTS.display,
    fontSize: 24,
    letterSpacing: -0.5,
    // Some languages write weekdays in lower case, even where a heading needs a capital.
    textTransform: 'capitalize',
  },
});
