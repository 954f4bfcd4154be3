import { useTranslation } from 'react-i18next';
import { Pressable, StyleSheet, Text, View } from 'react-native';
import Svg, { Defs, LinearGradient, Path, Rect, Stop } from 'react-native-svg';
import { useTheme } from '../ui/theme';
import { FONTS } from '../ui/typography';

const FADE_HEIGHT = 84;
/** How opaque the fade is, by the share of its height from the bottom. */
const FADE_STOPS = [
  [0, 0],
  [0.06, 0x03 / 255],
  [0.15, 0x08 / 255],
  [0.25, 0x1a / 255],
  [0.45, 0x40 / 255],
  [0.65, 0x80 / 255],
  [1, 1],
];
const CROSS_SIZE = 28;

/** The buttons that lie over the note, on a fade under which its text scrolls away. */
export function NoteHeader({ topInset, onClose }: { topInset: number; onClose(): void }) {
  const { t } = useTranslation();
  const { colors } = useTheme();
  return (
    <>
      <View style={[styles.fade, { height: FADE_HEIGHT + topInset }]} pointerEvents="none">
        <Svg width="100%" height="100%" preserveAspectRatio="none">
          <Defs>
            <LinearGradient id="note-fade" x1="0" y1="1" x2="0" y2="0">
              {FADE_STOPS.map(([offset, opacity]) => (
                <Stop key={offset} offset={offset} stopColor={colors.background} stopOpacity={opacity} />
              ))}
            </LinearGradient>
          </Defs>
          <Rect width="100%" height="100%" fill="url(#note-fade)" />
        </Svg>
      </View>
      <View style={[styles.header, { top: 20 + topInset }]} pointerEvents="box-none">
        <Pressable
          role="button"
          aria-label={t('common.close')}
          hitSlop={12}
          onPress={onClose}
          style={({ pressed }) => pressed && styles.pressed}
        >
          <Svg width={CROSS_SIZE} height={CROSS_SIZE} viewBox="0 0 28 28" aria-hidden>
            <Path d="M7 7l14 14M21 7L7 21" stroke={colors.icon} strokeWidth={2.5} strokeLinecap="round" />
          </Svg>
        </Pressable>
        <Pressable role="button" hitSlop={12} onPress={onClose} style={({ pressed }) => pressed && styles.pressed}>
          <Text style={[styles.done, { color: colors.accentInk }]}>{t('noteEditor.done')}</Text>
        </Pressable>
      </View>
    </>
  );
}

const styles = StyleSheet.create({
  fade: { position: 'absolute', top: 0, left: 0, right: 0 },
  header: {
    position: 'absolute',
    left: 24,
    right: 24,
    height: 44,
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'space-between',
  },
  done: { fontFamily: FONTS.sans.semibold, fontSize: 16 },
  pressed: { opacity: 0.5 },
});
