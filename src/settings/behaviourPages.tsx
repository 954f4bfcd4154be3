import { useTranslation } from 'react-i18next';
import { Pressable, ScrollView, StyleSheet, Text, View } from 'react-native';
import { useDispatch, useSelector } from 'react-redux';
import { DEFAULT_SLOT_RIGHT, normalizeSlotAction, SLOT_ACTIONS, slotActionLabelKey } from '../db/composerSlots';
import { device } from '../platform/device';
import { setComposerSlot, setNewTaskPosition } from '../store/settingsSlice';
import type { RootState } from '../store/state';
import { hapticImpact } from '../ui/haptics';
import { CheckmarkStrokeIcon, DesktopIcon } from '../ui/icons';
import { FONTS } from '../ui/typography';
import { useTheme } from '../ui/useTheme';
import { ChoicePage } from './ChoicePage';

const WEB_PAGE = 'https://tolvo.app';

export function NewTaskPositionSettings() {
  const { t } = useTranslation();
  const dispatch = useDispatch();
  const chosen = useSelector((state: RootState) => (state.settings.newTaskPosition === 'bottom' ? 'bottom' : 'top'));
  return (
    <ChoicePage
      title={t('newTaskPosition.title')}
      footer={t('newTaskPosition.footer')}
      choices={(['top', 'bottom'] as const).map((position) => ({
        key: position,
        label: t(`newTaskPosition.${position}`),
        isChosen: position === chosen,
        onPress: () => void dispatch(setNewTaskPosition(position)),
      }))}
    />
  );
}

export function ComposerSlotsSettings() {
  const { t } = useTranslation();
  const dispatch = useDispatch();
  const stored = useSelector((state: RootState) => state.settings.composerSlotRight);
  const chosen = normalizeSlotAction(stored, DEFAULT_SLOT_RIGHT);
  return (
    <ChoicePage
      title={t('composerSlots.actionTitle')}
      footer={t('composerSlots.footer')}
      choices={SLOT_ACTIONS.map((action) => ({
        key: action,
        label: t(slotActionLabelKey(action)),
        isChosen: action === chosen,
        onPress: () => void dispatch(setComposerSlot({ side: 'right', action })),
      }))}
    />
  );
}

export function DesktopAppSettings() {
  const { t } = useTranslation();
  const { colors } = useTheme();
  return (
    <ScrollView style={{ backgroundColor: colors.bgCanvas }} contentContainerStyle={styles.desktop}>
      <View style={[styles.disc, { backgroundColor: colors.bgRaised }]}>
        <DesktopIcon size={36} color={colors.accentInk} />
      </View>
      <Text role="heading" style={[styles.title, { color: colors.text }]}>
        {t('desktopApp.title')}
      </Text>
      <Text style={[styles.centred, { color: colors.textDim }]}>{t('desktopApp.subtitle')}</Text>
      <View style={[styles.card, { backgroundColor: colors.bgRaised, borderColor: colors.line3 }]}>
        {(['bullet1', 'bullet2', 'bullet3'] as const).map((bullet) => (
          <View key={bullet} style={styles.line}>
            <CheckmarkStrokeIcon size={18} color={colors.accentInk} />
            <Text style={[styles.text, { color: colors.text }]}>{t(`desktopApp.${bullet}`)}</Text>
          </View>
        ))}
      </View>
      <Pressable
        role="button"
        onPress={() => {
          hapticImpact('light');
          // Nothing depends on whether the browser opens.
          void device()
            .links.open(WEB_PAGE)
            .catch(() => {});
        }}
        style={({ pressed }) => [styles.button, { backgroundColor: colors.accent, opacity: pressed ? 0.85 : 1 }]}
      >
        <Text style={[styles.call, { color: colors.onAccent }]}>{t('desktopApp.cta')}</Text>
      </Pressable>
      <Text style={[styles.centred, styles.footnote, { color: colors.textMute }]}>{t('desktopApp.footnote')}</Text>
    </ScrollView>
  );
}

const styles = StyleSheet.create({
  desktop: { padding: 24, alignItems: 'center', gap: 12 },
  disc: { width: 72, height: 72, borderRadius: 36, alignItems: 'center', justifyContent: 'center' },
  title: { fontFamily: FONTS.display, fontSize: 22, textAlign: 'center' },
  centred: { fontFamily: FONTS.sans.regular, fontSize: 15, textAlign: 'center' },
  card: { alignSelf: 'stretch', marginVertical: 12, padding: 16, gap: 14, borderWidth: 1, borderRadius: 14 },
  line: { flexDirection: 'row', alignItems: 'center', gap: 12 },
  text: { flex: 1, fontFamily: FONTS.sans.regular, fontSize: 15 },
  button: { alignSelf: 'stretch', alignItems: 'center', paddingVertical: 15, borderRadius: 14 },
  call: { fontFamily: FONTS.sans.semibold, fontSize: 16 },
  footnote: { fontSize: 13 },
});
