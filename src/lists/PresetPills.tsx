import { type NavigationProp, useNavigation } from '@react-navigation/native';
import { useMemo } from 'react';
import { useTranslation } from 'react-i18next';
import { Pressable, StyleSheet, Text } from 'react-native';
import { useSelector } from 'react-redux';
import type { RootRoutes } from '../app/routes';
import type { ScheduleOption } from '../db/records';
import { getStore } from '../store/access';
import { composerSessionOf } from '../store/sessionSelectors';
import type { RootState } from '../store/state';
import { hapticImpact } from '../ui/haptics';
import { getTimeParts } from '../ui/timeOfDay';
import { MAX_FONT_MULTIPLIER, sans } from '../ui/typography';
import { WINDOW_WIDTH } from '../ui/uiConstants';
import { useTheme } from '../ui/useTheme';
import { minutesOf, offeredPresets, pickPreset, selectReminderDay } from './presetPick';

/** Whether the bar shows reminder presets in place of the lists, as it does while a reminder is being set. */
export const selectPresetMode = ({ nonPersistent }: RootState): boolean =>
  nonPersistent.scheduleMenuVisible && nonPersistent.actionMenuPane === 'reminder' && composerSessionOf(nonPersistent);

function labelOf({ type, time, text }: ScheduleOption): string {
  if (type !== 'atTime') return text;
  const minutes = minutesOf(time);
  const date = new Date(2026, 0, 1, Math.floor(minutes / 60), minutes % 60);
  const hourCycle = getTimeParts(date).is24 ? 'h23' : 'h12';
  return date.toLocaleTimeString(undefined, { hour: 'numeric', minute: '2-digit', hourCycle });
}

/** Mounted each time the presets are shown, so that the current time decides which of them are offered. */
export function PresetPills() {
  const { t } = useTranslation();
  const { colors } = useTheme();
  const navigation = useNavigation<NavigationProp<RootRoutes>>();
  const presets = useSelector((state: RootState) => state.schedule.scheduleOptions);
  const pickedId = useSelector((state: RootState) => state.nonPersistent.tempTask.scheduleOptionId);
  const day = useSelector(selectReminderDay);
  const offered = useMemo(() => offeredPresets(presets, day), [presets, day]);
  const onPresetPress = (preset: ScheduleOption) => {
    const store = getStore();
    if (store) pickPreset(store, preset);
  };

  if (!offered.length)
    return (
      <Pressable
        role="button"
        style={styles.empty}
        onPress={() => {
          hapticImpact('light');
          navigation.navigate('EditSchedulePresetsSettings');
        }}
      >
        <Text
          maxFontSizeMultiplier={MAX_FONT_MULTIPLIER}
          style={[
            sans(14, '500'),
            styles.emptyText,
            // Without a background of its own, this text could hardly be read on the dimmed screen.
            { color: colors.textSecondary, backgroundColor: colors.surfaceSecondary },
          ]}
        >
          {t('actionMenu.noPresetsCta')}
        </Text>
      </Pressable>
    );
  return offered.map((preset) => {
    const isPicked = preset.id === pickedId;
    return (
      <Pressable
        key={preset.id}
        role="button"
        {...{ 'aria-pressed': isPicked }}
        style={[styles.pill, { backgroundColor: isPicked ? colors.accent : colors.surfaceSecondary }]}
        onPress={() => onPresetPress(preset)}
      >
        <Text
          numberOfLines={1}
          maxFontSizeMultiplier={MAX_FONT_MULTIPLIER}
          style={[sans(13, '600'), { color: isPicked ? colors.onAccent : colors.textPrimary }]}
        >
          {labelOf(preset)}
        </Text>
      </Pressable>
    );
  });
}

const styles = StyleSheet.create({
  pill: {
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'center',
    height: 44,
    maxWidth: 182,
    marginHorizontal: 4,
    paddingHorizontal: 15,
    borderRadius: 999,
    overflow: 'hidden',
  },
  empty: { width: WINDOW_WIDTH - 16, height: 44, alignItems: 'center', justifyContent: 'center' },
  emptyText: { textAlign: 'center', paddingVertical: 13, paddingHorizontal: 15, borderRadius: 999 },
});
