import { useEffect } from 'react';
import { Pressable, StyleSheet, Text, View } from 'react-native';
import Animated, { useAnimatedStyle, useSharedValue, withDelay, withSpring } from 'react-native-reanimated';
import { contrastRatio, withAlpha } from './colorContrast';
import { TOAST_CONTROL } from './layer';
import { SPRING_BOUNCY } from './motion';
import { Picture } from './Picture';
import { shownPart } from './shownPart';
import { ToastSymbol } from './ToastSymbol';
import {
  ISLAND_CONTENT_BOTTOM_PADDING,
  ISLAND_CONTENT_SIDE_PADDING,
  islandContentTopFor,
  SUMMARY_BEAT_HOLD_MS,
  SUMMARY_DOT_GAP,
  SUMMARY_DOT_SIZE,
  SUMMARY_HERO_SIZE,
  SUMMARY_STAGGER_MS,
  summaryDotsFor,
} from './toastGeometry';
import { FONTS, MAX_FONT_MULTIPLIER, mono, sans, TRACKING } from './typography';

export interface ToastFaceProps {
  /** Set for a toast on the island, the black pill at the screen's top. The toast's text starts below the pill. */
  isOnIsland?: boolean;
  icon: string;
  iconUri: string;
  title: string;
  message: string;
  actionLabel: string;
  heroDay: string;
  heroWeekday: string;
  heroMonth: string;
  carriedCount: number;
  newCount: number;
  accentColor?: string;
  surfaceColor: string;
  inkColor: string;
  mutedInkColor: string;
  brandColor: string;
  dangerColor: string;
  onToastActionPress(): void;
}

const DANGERS = ['xmark.circle.fill', 'exclamationmark.triangle.fill'];
/** Least contrast of an icon's accent colour with the toast. With less, the toast's own colours are used instead. */
const SEEN_CONTRAST = 1.5;

function iconTintOf({ icon, accentColor, surfaceColor, dangerColor, brandColor }: ToastFaceProps): string {
  if (accentColor && contrastRatio(accentColor, surfaceColor) >= SEEN_CONTRAST) return accentColor;
  return DANGERS.includes(icon) ? dangerColor : brandColor;
}

export function ToastFace(props: ToastFaceProps) {
  const { icon, iconUri, title, message, actionLabel, inkColor, mutedInkColor } = props;
  const tint = iconTintOf(props);
  return (
    <View style={[styles.row, props.isOnIsland && styles.onIsland]}>
      {iconUri ? (
        <Picture uri={iconUri} style={styles.disc} />
      ) : (
        !!icon && (
          <View style={[styles.disc, { backgroundColor: withAlpha(tint, 0.13) }]}>
            <ToastSymbol name={icon} color={tint} />
          </View>
        )
      )}
      <View style={styles.texts}>
        {!!title && (
          <Text
            style={[styles.title, { color: inkColor }]}
            numberOfLines={2}
            maxFontSizeMultiplier={MAX_FONT_MULTIPLIER}
          >
            {shownPart(title)}
          </Text>
        )}
        {!!message && (
          <Text
            style={[styles.message, { color: mutedInkColor }]}
            numberOfLines={3}
            maxFontSizeMultiplier={MAX_FONT_MULTIPLIER}
          >
            {shownPart(message)}
          </Text>
        )}
      </View>
      {!!actionLabel && (
        <Pressable
          onPress={props.onToastActionPress}
          hitSlop={8}
          role="button"
          {...TOAST_CONTROL}
          style={({ pressed }) => [
            styles.action,
            { backgroundColor: withAlpha(props.brandColor, pressed ? 0.24 : 0.13) },
          ]}
        >
          <Text
            style={[styles.actionLabel, { color: props.brandColor }]}
            numberOfLines={1}
            maxFontSizeMultiplier={MAX_FONT_MULTIPLIER}
          >
            {actionLabel}
          </Text>
        </Pressable>
      )}
    </View>
  );
}

function Dot({ index, color, isCarried }: { index: number; color: string; isCarried: boolean }) {
  const grown = useSharedValue(0);
  useEffect(() => {
    grown.set(withDelay(2 * SUMMARY_BEAT_HOLD_MS + index * SUMMARY_STAGGER_MS, withSpring(1, SPRING_BOUNCY)));
  }, [grown, index]);
  const motion = useAnimatedStyle(() => ({ transform: [{ scale: grown.get() }] }));
  return (
    <Animated.View style={[styles.dot, { borderColor: color }, !isCarried && { backgroundColor: color }, motion]} />
  );
}

/** One dot for each task: rings for carried-over ones, filled dots for new ones. */
function Dots({
  count,
  before,
  color,
  isCarried,
}: {
  count: number;
  before: number;
  color: string;
  isCarried: boolean;
}) {
  const { dots, overflow } = summaryDotsFor(count);
  if (!dots) return null;
  return (
    <View style={styles.dots}>
      {Array.from({ length: dots }, (_, index) => (
        <Dot key={index} index={before + index} color={color} isCarried={isCarried} />
      ))}
      {overflow > 0 && <Text style={[styles.overflow, { color }]}>{`+${overflow}`}</Text>}
    </View>
  );
}

export function SummaryCard(props: ToastFaceProps) {
  const { heroDay, heroWeekday, heroMonth, carriedCount, newCount, title, message, inkColor, mutedInkColor } = props;
  const accent = props.accentColor ?? props.brandColor;
  return (
    <View style={[styles.card, props.isOnIsland && styles.onIsland]}>
      <View>
        <Text style={[styles.weekday, { color: accent }]} maxFontSizeMultiplier={1}>
          {heroWeekday}
        </Text>
        <View style={styles.hero}>
          <Text style={[styles.heroDay, { color: inkColor }]} maxFontSizeMultiplier={1}>
            {heroDay}
          </Text>
          <Text style={[styles.heroMonth, { color: mutedInkColor }]} maxFontSizeMultiplier={1}>
            {heroMonth}
          </Text>
        </View>
      </View>
      <View style={styles.counts}>
        <Dots count={carriedCount} before={0} color={accent} isCarried />
        <Dots count={newCount} before={summaryDotsFor(carriedCount).dots} color={accent} isCarried={false} />
      </View>
      <View style={styles.cardTexts}>
        <Text style={[styles.cardTitle, { color: inkColor }]} numberOfLines={2} maxFontSizeMultiplier={1.15}>
          {title}
        </Text>
        {!!message && (
          <Text style={[styles.cardMessage, { color: mutedInkColor }]} numberOfLines={2} maxFontSizeMultiplier={1.15}>
            {message}
          </Text>
        )}
      </View>
    </View>
  );
}

const styles = StyleSheet.create({
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 12,
    paddingVertical: 10,
    paddingHorizontal: 12,
    minHeight: 56,
  },
  disc: { width: 34, height: 34, borderRadius: 17, alignItems: 'center', justifyContent: 'center' },
  texts: { flex: 1, gap: 1 },
  title: sans(15, '600', { lineHeight: 20 }),
  message: sans(13, '400', { lineHeight: 18 }),
  action: { height: 34, borderRadius: 17, paddingHorizontal: 14, justifyContent: 'center', maxWidth: '45%' },
  actionLabel: sans(14, '600'),
  card: { flex: 1, justifyContent: 'space-between', padding: 26 },
  onIsland: {
    minHeight: 0,
    paddingTop: islandContentTopFor(),
    paddingHorizontal: ISLAND_CONTENT_SIDE_PADDING,
    paddingBottom: ISLAND_CONTENT_BOTTOM_PADDING,
  },
  weekday: sans(15, '600', { letterSpacing: TRACKING.normal }),
  hero: { flexDirection: 'row', alignItems: 'baseline', gap: 10 },
  heroDay: { fontFamily: FONTS.display, fontSize: SUMMARY_HERO_SIZE, lineHeight: 56, letterSpacing: -1.2 },
  heroMonth: { fontFamily: FONTS.display, fontSize: 26, letterSpacing: -0.5 },
  counts: { gap: 10 },
  dots: { flexDirection: 'row', alignItems: 'center', gap: SUMMARY_DOT_GAP },
  dot: { width: SUMMARY_DOT_SIZE, height: SUMMARY_DOT_SIZE, borderRadius: SUMMARY_DOT_SIZE / 2, borderWidth: 2 },
  overflow: mono(13, '600', { lineHeight: SUMMARY_DOT_SIZE }),
  cardTexts: { gap: 3 },
  cardTitle: { fontFamily: FONTS.display, fontSize: 20, lineHeight: 26, letterSpacing: -0.3 },
  cardMessage: sans(14, '400', { lineHeight: 20 }),
});
