import { useTranslation } from 'react-i18next';
import { Pressable, StyleSheet, Text, View } from 'react-native';
import Svg, { Path } from 'react-native-svg';
import { TopCover } from '../ui/TopCover';
import { FONTS } from '../ui/typography';
import { useTheme } from '../ui/useTheme';

const HEADER_TOP = 20;
const HEADER_HEIGHT = 44;
const CROSS_SIZE = 28;

/** The close and done buttons at the top, on a cover that hides the text scrolling beneath them. */
export function NoteHeader({ topInset, onClose }: { topInset: number; onClose(): void }) {
  const { t } = useTranslation();
  const { colors } = useTheme();
  return (
    <>
      <TopCover height={topInset + HEADER_TOP + HEADER_HEIGHT} pointerEvents="none" />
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
