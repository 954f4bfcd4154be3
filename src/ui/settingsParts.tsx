import { Children, Fragment, type ReactNode, useEffect, useRef } from 'react';
import { Pressable, StyleSheet, Text, View } from 'react-native';
import Animated, {
  Easing,
  interpolateColor,
  useAnimatedStyle,
  useSharedValue,
  withTiming,
} from 'react-native-reanimated';
import { withAlpha } from './colorContrast';
import { FONTS, TABULAR, TRACKING } from './typography';
import { SETTINGS } from './uiConstants';
import { useTheme } from './useTheme';

export const SETTINGS_CARD = {
  RADIUS: 10,
  ROW_HEIGHT: 50,
  /** Space below each card, or below its footnote if it has one. */
  GROUP_GAP: 12,
};

export const TOGGLE = { TRACK_WIDTH: 48, TRACK_HEIGHT: 28, KNOB_SIZE: 23, KNOB_INSET: 2.5 };

const KNOB_TRAVEL = TOGGLE.TRACK_WIDTH - TOGGLE.KNOB_SIZE - 2 * TOGGLE.KNOB_INSET;
const TOGGLE_TIMING = { duration: 150, easing: Easing.out(Easing.quad) };

/** The look of every settings row and page; the colours come from the theme where a style is used. */
export const settingsStyles = StyleSheet.create({
  safeViewContainer: { flex: 1, paddingHorizontal: SETTINGS.SIZE.SETTINGS_SAFE_AREA_PADDING },
  header: {
    fontFamily: FONTS.display,
    fontSize: 26,
    lineHeight: 31,
    letterSpacing: -0.4,
    paddingLeft: 4,
    paddingTop: 18,
    paddingBottom: 10,
  },
  fieldLabel: {
    fontFamily: FONTS.mono.medium,
    fontSize: 10,
    ...TABULAR,
    letterSpacing: TRACKING.wider,
    textTransform: 'lowercase',
    paddingLeft: 16,
    paddingTop: 4,
    paddingBottom: 6,
  },
  footer: { fontFamily: FONTS.sans.regular, fontSize: 13, lineHeight: 18, paddingHorizontal: 16, paddingTop: 8 },
  card: { borderRadius: SETTINGS_CARD.RADIUS, borderWidth: 1, overflow: 'hidden' },
  cardDivider: { height: StyleSheet.hairlineWidth, marginLeft: 16 },
  row: {
    height: SETTINGS_CARD.ROW_HEIGHT,
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'space-between',
    paddingHorizontal: SETTINGS.SIZE.SETTINGS_ROW_PADDING,
    backgroundColor: 'transparent',
  },
  rowTouchable: {},
  /** A row whose label takes a second line on a narrow phone or with large letters. */
  growing: { height: 'auto', minHeight: SETTINGS_CARD.ROW_HEIGHT },
  icon: { marginHorizontal: 12 },
  rowContainer: {
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'space-between',
    flexGrow: 1,
    flexShrink: 1,
    height: '100%',
  },
  leftContainer: { flexDirection: 'row', alignItems: 'center' },
  rightContainer: { flexDirection: 'row', alignItems: 'center', marginRight: 8, flexShrink: 1 },
  rowText: { fontFamily: FONTS.sans.regular, fontSize: 16 },
  secondaryText: {
    fontFamily: FONTS.mono.regular,
    fontSize: 12,
    ...TABULAR,
    letterSpacing: TRACKING.normal,
    textTransform: 'lowercase',
  },
  justText: { fontFamily: FONTS.sans.regular, fontSize: 16, paddingLeft: 10 },
  justTextRight: {
    fontFamily: FONTS.mono.regular,
    fontSize: 12,
    ...TABULAR,
    letterSpacing: TRACKING.normal,
    paddingRight: 10,
  },
});

/** The style of a settings row, the same at every position: the card clips its corners, the section draws dividers. */
export function getSettingsRowStyle(_index?: number, _count?: number) {
  return { settingsRowStyles: [settingsStyles.row], settingsRowTouchableStyles: [settingsStyles.rowTouchable] };
}

function SettingsSectionHeader({ title, destructive }: { title: string; destructive?: boolean }) {
  const { colors } = useTheme();
  return (
    <Text
      role="heading"
      aria-level={2}
      style={[settingsStyles.header, { color: destructive ? colors.menuDestructive : colors.accentInk }]}
    >
      {title}
    </Text>
  );
}

function SettingsSectionFooter({ text }: { text?: string | null }) {
  const { colors } = useTheme();
  return text ? <Text style={[settingsStyles.footer, { color: colors.textMute }]}>{text}</Text> : null;
}

export function SettingsCardDivider() {
  const { colors } = useTheme();
  return <View style={[settingsStyles.cardDivider, { backgroundColor: colors.line3 }]} />;
}

interface SettingsCardSectionProps {
  title?: string;
  footer?: string;
  /** Shows the title in the colour of destructive actions. The rows keep theirs. */
  destructive?: boolean;
  children?: ReactNode;
}

/** A titled card of rows. Children that are false or null take no room, and without any there is no card. */
export function SettingsCardSection({ title, footer, destructive, children }: SettingsCardSectionProps) {
  const { colors } = useTheme();
  const rows = Children.toArray(children);
  if (!rows.length) return null;
  return (
    <View style={{ marginBottom: SETTINGS_CARD.GROUP_GAP }}>
      {!!title && <SettingsSectionHeader title={title} destructive={destructive} />}
      <View style={[settingsStyles.card, { backgroundColor: colors.bgRaised, borderColor: colors.line3 }]}>
        {rows.map((row, index) => (
          <Fragment key={index}>
            {index > 0 && <SettingsCardDivider />}
            {row}
          </Fragment>
        ))}
      </View>
      <SettingsSectionFooter text={footer} />
    </View>
  );
}

interface ToggleProps {
  value: boolean;
  /** Gets the wanted value; the switch only moves when `value` changes. Left out where the whole row is the switch. */
  onValueChange?(value: boolean): void;
  disabled?: boolean;
  'aria-label'?: string;
}

export function Toggle({ value, onValueChange, disabled = false, 'aria-label': label }: ToggleProps) {
  if (!onValueChange) return <ToggleFace value={value} />;
  return (
    <Pressable
      onPress={() => onValueChange(!value)}
      disabled={disabled}
      hitSlop={8}
      role="switch"
      aria-label={label}
      aria-checked={value}
      style={disabled && styles.disabled}
    >
      <ToggleFace value={value} />
    </Pressable>
  );
}

function ToggleFace({ value }: Pick<ToggleProps, 'value'>) {
  const { colors } = useTheme();
  const { line2, accent, onAccent, textMute } = colors;
  const progress = useSharedValue(value ? 1 : 0);
  const drawnValue = useRef(value);

  useEffect(() => {
    if (drawnValue.current === value) return;
    drawnValue.current = value;
    progress.set(withTiming(value ? 1 : 0, TOGGLE_TIMING));
  }, [value, progress]);

  const noEdge = withAlpha(textMute, 0);
  const track = useAnimatedStyle(() => ({
    backgroundColor: interpolateColor(progress.get(), [0, 1], [line2, accent]),
  }));
  const knob = useAnimatedStyle(() => ({
    backgroundColor: interpolateColor(progress.get(), [0, 1], ['#FFFFFF', onAccent]),
    borderColor: interpolateColor(progress.get(), [0, 1], [textMute, noEdge]),
    transform: [{ translateX: progress.get() * KNOB_TRAVEL }],
  }));

  return (
    <Animated.View style={[styles.track, track]}>
      <Animated.View style={[styles.knob, knob]} />
    </Animated.View>
  );
}

const styles = StyleSheet.create({
  disabled: { opacity: 0.4 },
  track: {
    width: TOGGLE.TRACK_WIDTH,
    height: TOGGLE.TRACK_HEIGHT,
    borderRadius: TOGGLE.TRACK_HEIGHT / 2,
    paddingHorizontal: TOGGLE.KNOB_INSET,
    justifyContent: 'center',
  },
  knob: {
    width: TOGGLE.KNOB_SIZE,
    height: TOGGLE.KNOB_SIZE,
    borderRadius: TOGGLE.KNOB_SIZE / 2,
    borderWidth: StyleSheet.hairlineWidth,
    boxShadow: '0 1px 2px rgba(0,0,0,0.15)',
  },
});
