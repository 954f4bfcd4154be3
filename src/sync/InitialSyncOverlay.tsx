import { useMemo } from 'react';
import { useTranslation } from 'react-i18next';
import { ActivityIndicator, StyleSheet, Text, View } from 'react-native';
import { useSelector } from 'react-redux';
import type { RootState } from '../store/state';
import { FONTS, MAX_FONT_MULTIPLIER } from '../ui/typography';
import { useTheme } from '../ui/useTheme';
import { WhenSlow } from '../ui/WhenSlow';

const MESSAGES = [
  'initialSync.message_0',
  'initialSync.message_1',
  'initialSync.message_2',
  'initialSync.message_3',
] as const;

/**
 * Covers the home screen while a first sign-in waits for the account's data. Once the first part is there, only a small
 * notice stays until the rest has arrived.
 */
export function InitialSyncOverlay() {
  const isCovered = useSelector((state: RootState) => state.nonPersistent.initialSyncOverlayVisible);
  const isMoreToCome = useSelector((state: RootState) => state.auth.isAuthenticated && state.nonPersistent.moreToCome);
  return isCovered || isMoreToCome ? <Progress isCover={isCovered} /> : null;
}

function Progress({ isCover }: { isCover: boolean }) {
  const { colors } = useTheme();
  const { t } = useTranslation();
  const message = useMemo(() => t(MESSAGES[Math.floor(Math.random() * MESSAGES.length)]), [t]);
  const progress = (
    <>
      <ActivityIndicator size={isCover ? 'large' : 'small'} color={colors.textHint} />
      <Text
        maxFontSizeMultiplier={MAX_FONT_MULTIPLIER}
        style={[isCover ? styles.message : styles.lineText, { color: colors.textHint }]}
      >
        {message}
      </Text>
    </>
  );
  return isCover ? (
    <View
      style={[StyleSheet.absoluteFill, styles.cover, { backgroundColor: colors.background }]}
      accessibilityLiveRegion="polite"
    >
      <WhenSlow>{progress}</WhenSlow>
    </View>
  ) : (
    <WhenSlow>
      <View
        style={[styles.line, { backgroundColor: colors.bgRaised, borderColor: colors.line2 }]}
        pointerEvents="none"
        accessibilityLiveRegion="polite"
      >
        {progress}
      </View>
    </WhenSlow>
  );
}

const styles = StyleSheet.create({
  cover: { alignItems: 'center', justifyContent: 'center', gap: 16 },
  message: { fontFamily: FONTS.sans.medium, fontSize: 15 },
  line: {
    position: 'absolute',
    alignSelf: 'center',
    bottom: 96,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 8,
    paddingHorizontal: 14,
    paddingVertical: 8,
    borderRadius: 18,
    borderWidth: 1,
  },
  lineText: { fontFamily: FONTS.sans.medium, fontSize: 13 },
});
