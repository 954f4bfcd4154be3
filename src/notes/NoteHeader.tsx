import { useTranslation } from 'react-i18next';
import { Pressable, StyleSheet, Text, View } from 'react-native';
import Svg, { Defs, LinearGradient, Path, Rect, Stop } from 'react-native-svg';
import { FONTS } from '../ui/typography';
import { useTheme } from '../ui/useTheme';

const HEADER_TOP = 20;
const HEADER_HEIGHT = 44;
/** Below the buttons' drawings, where the title of a note that stands at its top begins. */
const FADE_HEIGHT = 12;
const CROSS_SIZE = 28;

/** The buttons that lie over the note, on a cover under which its text scrolls away. */
export function NoteHeader({ topInset, onClose }: { topInset: number; onClose(): void }) {
  const { t } = useTranslation();
  const { colors } = useTheme();
  const { background } = colors;
  return (
    <>
      <View style={styles.cover} pointerEvents="none">
        <View
          style={{ height: topInset + HEADER_TOP + HEADER_HEIGHT - FADE_HEIGHT / 2, backgroundColor: background }}
        />
        <Svg width="100%" height={FADE_HEIGHT} preserveAspectRatio="none">
          <Defs>
            <LinearGradient id="note-fade" x1="0" y1="0" x2="0" y2="1">
              <Stop offset={0} stopColor={background} stopOpacity={1} />
              <Stop offset={1} stopColor={background} stopOpacity={0} />
            </LinearGradient>
          </Defs>
          <Rect width="100%" height="100%" fill="url(#note-fade)" />
        </Svg>
      </View>
      <View style={[styles.header, { top: HEADER_TOP + topInset }]} pointerEvents="box-none">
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
  cover: { position: 'absolute', top: 0, left: 0, right: 0 },
  header: {
    position: 'absolute',
    left: 24,
    right: 24,
    height: HEADER_HEIGHT,
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'space-between',
  },
  done: { fontFamily: FONTS.sans.semibold, fontSize: 16 },
  pressed: { opacity: 0.5 },
});
