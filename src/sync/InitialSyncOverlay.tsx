import { useMemo } from 'react';
import { useTranslation } from 'react-i18next';
import { ActivityIndicator, StyleSheet, Text, View } from 'react-native';
import { useSelector } from 'react-redux';
import type { RootState } from '../store/state';
import { useTheme } from '../ui/theme';
import { FONTS, MAX_FONT_MULTIPLIER } from '../ui/typography';

const MESSAGES = [
  'initialSync.message_0',
  'initialSync.message_1',
  'initialSync.message_2',
  'initialSync.message_3',
] as const;

/** Covers the home screen while a first sign-in brings the account's data. */
export function InitialSyncOverlay() {
  const visible = useSelector((state: RootState) => state.nonPersistent.initialSyncOverlayVisible);
  return visible ? <Overlay /> : null;
}

function Overlay() {
  const { colors } = useTheme();
  const { t } = useTranslation();
  const message = useMemo(() => t(MESSAGES[Math.floor(Math.random() * MESSAGES.length)]), [t]);
  return (
    <View style={[StyleSheet.absoluteFill, styles.overlay, { backgroundColor: colors.background }]}>
      <ActivityIndicator size="large" color={colors.textHint} />
      <Text maxFontSizeMultiplier={MAX_FONT_MULTIPLIER} style={[styles.message, { color: colors.textHint }]}>
        {message}
      </Text>
    </View>
  );
}

const styles = StyleSheet.create({
  overlay: { alignItems: 'center', justifyContent: 'center', gap: 16 },
  message: { fontFamily: FONTS.sans.medium, fontSize: 15 },
});
