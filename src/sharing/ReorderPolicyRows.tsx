import { useEffect, useRef } from 'react';
import { useTranslation } from 'react-i18next';
import { Pressable, StyleSheet, Text, View } from 'react-native';
import Animated, { useAnimatedStyle, useSharedValue, withSpring } from 'react-native-reanimated';
import type { TextKey } from '../i18n/i18n';
import { CheckmarkStrokeIcon } from '../ui/icons';
import { SPRING_SETTLE } from '../ui/motion';
import { SETTINGS_CARD, SettingsCardDivider, settingsStyles } from '../ui/settingsParts';
import { SETTINGS_ROW_PADDING } from '../ui/uiConstants';
import { useTheme } from '../ui/useTheme';
import type { ReorderPolicy } from './records';

const MARK_SIZE = 20;
const ROW_PITCH = SETTINGS_CARD.ROW_HEIGHT + StyleSheet.hairlineWidth;

const CHOICES: Array<[ReorderPolicy, TextKey]> = [
  ['everyone', 'sharing.manage.reorderEveryone'],
  ['owner', 'sharing.manage.reorderOwner'],
];

interface ReorderPolicyRowsProps {
  policy: ReorderPolicy | null;
  onPick(policy: ReorderPolicy): void;
}

/** The choice of who may reorder the shared list. A single check mark slides between the rows. */
export function ReorderPolicyRows({ policy, onPick }: ReorderPolicyRowsProps) {
  const { t } = useTranslation();
  const { colors } = useTheme();
  const top = policy === 'owner' ? ROW_PITCH : 0;
  const markY = useSharedValue(top);
  const drawnTop = useRef(top);
  useEffect(() => {
    if (drawnTop.current === top) return;
    drawnTop.current = top;
    markY.set(withSpring(top, SPRING_SETTLE));
  }, [top, markY]);
  const motion = useAnimatedStyle(() => ({ transform: [{ translateY: markY.get() }] }));

  const rows = CHOICES.map(([choice, text]) => (
    <Pressable
      key={choice}
      role="radio"
      aria-checked={choice === policy}
      onPress={() => onPick(choice)}
      style={({ pressed }) => [settingsStyles.row, pressed && { backgroundColor: colors.highlight }]}
    >
      <Text style={[settingsStyles.justText, { color: colors.text }]}>{t(text)}</Text>
    </Pressable>
  ));
  return (
    <View role="radiogroup" aria-label={t('sharing.manage.reorderTitle')}>
      {rows[0]}
      <SettingsCardDivider />
      {rows[1]}
      <Animated.View style={[styles.mark, motion]}>
        <CheckmarkStrokeIcon size={MARK_SIZE} color={colors.accentInk} />
      </Animated.View>
    </View>
  );
}

const styles = StyleSheet.create({
  mark: {
    position: 'absolute',
    right: SETTINGS_ROW_PADDING + 8,
    top: (SETTINGS_CARD.ROW_HEIGHT - MARK_SIZE) / 2,
    pointerEvents: 'none',
  },
});
