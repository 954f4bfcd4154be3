import { useTranslation } from 'react-i18next';
import { StyleSheet, Text, View } from 'react-native';
import { ArrowLeftIcon } from '../ui/icons';
import type { MenuSurfaceTokens } from '../ui/sessionSurfaces';
import { MAX_FONT_MULTIPLIER, sans } from '../ui/typography';
import { MenuPress } from './MenuPress';

interface PaneHeaderProps {
  title: string;
  subtitle?: string;
  actionLabel: string;
  onBack(): void;
  onAction(): void;
  tokens: MenuSurfaceTokens;
}

export function PaneHeader({ title, subtitle, actionLabel, onBack, onAction, tokens }: PaneHeaderProps) {
  const { t } = useTranslation();
  const { ink, inkMuted } = tokens;
  return (
    <View style={[styles.header, { borderBottomColor: tokens.pressedOverlay }]}>
      <MenuPress role="button" aria-label={t('common.back')} hitSlop={8} faceStyle={styles.button} onPress={onBack}>
        <ArrowLeftIcon size={22} color={inkMuted} />
      </MenuPress>
      <View style={styles.titles} pointerEvents="none">
        <Text
          role="heading"
          aria-level={2}
          numberOfLines={1}
          maxFontSizeMultiplier={MAX_FONT_MULTIPLIER}
          style={[sans(17, '600'), styles.title, { color: ink }]}
        >
          {title}
        </Text>
        {!!subtitle && (
          <Text
            numberOfLines={1}
            maxFontSizeMultiplier={MAX_FONT_MULTIPLIER}
            style={[sans(13, '500'), styles.subtitle, { color: inkMuted }]}
          >
            {subtitle}
          </Text>
        )}
      </View>
      <MenuPress role="button" hitSlop={8} faceStyle={styles.button} onPress={onAction}>
        <Text maxFontSizeMultiplier={MAX_FONT_MULTIPLIER} style={[sans(17, '600'), { color: ink }]}>
          {actionLabel}
        </Text>
      </MenuPress>
    </View>
  );
}

const styles = StyleSheet.create({
  header: {
    width: '100%',
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'space-between',
    paddingHorizontal: 12,
    paddingTop: 10,
    paddingBottom: 8,
    borderBottomWidth: StyleSheet.hairlineWidth,
  },
  button: { paddingVertical: 8, paddingHorizontal: 16 },
  titles: {
    position: 'absolute',
    top: 10,
    bottom: 8,
    left: 80,
    right: 80,
    alignItems: 'center',
    justifyContent: 'center',
  },
  title: { lineHeight: 21 },
  subtitle: { lineHeight: 16 },
});
