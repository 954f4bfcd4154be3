import type { ReactNode } from 'react';
import { type AccessibilityState, StyleSheet, View } from 'react-native';
import type { Theme } from '../ui/colorThemes';
import { SETTINGS_CARD } from '../ui/settingsParts';
import { PressBand } from './PressBand';

/** Size of the avatar or bell at the start of a row. */
export const LEAD_SIZE = 32;
export const ROW_PADDING = 14;
export const LEAD_GAP = 12;
/** Distance from a row's left edge to its text, and to the divider above it. */
export const TEXT_INSET = ROW_PADDING + LEAD_SIZE + LEAD_GAP;

interface SegmentProps {
  theme: Theme;
  reduceMotion: boolean;
  /** Whether the row is part of its section's card. Other rows lie flat on the screen's background. */
  card: boolean;
  first: boolean;
  last: boolean;
  /** Without it the row cannot be pressed. */
  onPress?: () => void;
  a11yLabel: string;
  a11yHint?: string;
  a11yState?: AccessibilityState;
  /** Drawn below the content; touches there do not press the row. */
  below?: ReactNode;
  children: ReactNode;
}

export function Segment(props: SegmentProps) {
  const { theme, reduceMotion, card, first, last, onPress, below, children } = props;
  const { a11yLabel, a11yHint, a11yState } = props;
  const { bgRaised, border, line3 } = theme.colors;
  const frame = card && [
    styles.card,
    first && styles.first,
    last && styles.last,
    { backgroundColor: bgRaised, borderColor: border },
  ];
  return (
    <View style={frame}>
      {card && !first && <View style={[styles.divider, { backgroundColor: line3 }]} />}
      {onPress ? (
        <PressBand {...{ theme, reduceMotion, onPress, a11yLabel, a11yHint, a11yState }} rounded={!card}>
          {children}
        </PressBand>
      ) : (
        <View accessible role="img" aria-label={a11yLabel}>
          {children}
        </View>
      )}
      {below}
    </View>
  );
}

const styles = StyleSheet.create({
  card: { borderLeftWidth: 1, borderRightWidth: 1, overflow: 'hidden' },
  first: {
    borderTopWidth: 1,
    borderTopLeftRadius: SETTINGS_CARD.RADIUS,
    borderTopRightRadius: SETTINGS_CARD.RADIUS,
  },
  last: {
    borderBottomWidth: 1,
    borderBottomLeftRadius: SETTINGS_CARD.RADIUS,
    borderBottomRightRadius: SETTINGS_CARD.RADIUS,
  },
  divider: { height: StyleSheet.hairlineWidth, marginLeft: TEXT_INSET },
});
