import { useTranslation } from 'react-i18next';
import { Pressable, StyleSheet, Text, View } from 'react-native';
import { hapticImpact } from '../ui/haptics';
import { sans } from '../ui/typography';
import { useTheme } from '../ui/useTheme';
import type { Role } from './records';

interface RoleChoiceProps {
  role: Role;
  onChange(role: Role): void;
}

/** The choice of what an invited person may do. */
export function RoleChoice({ role, onChange }: RoleChoiceProps) {
  const { t } = useTranslation();
  return (
    <View role="radiogroup" aria-label={t('sharing.invite.roleLabel')} style={styles.options}>
      <Option
        title={t('sharing.role.viewer')}
        description={t('sharing.role.viewerDesc')}
        isChosen={role === 'viewer'}
        onPress={() => onChange('viewer')}
      />
      <Option
        title={t('sharing.role.editor')}
        description={t('sharing.role.editorDesc')}
        isChosen={role === 'editor'}
        onPress={() => onChange('editor')}
      />
    </View>
  );
}

interface OptionProps {
  title: string;
  description: string;
  isChosen: boolean;
  onPress(): void;
}

function Option({ title, description, isChosen, onPress }: OptionProps) {
  const { colors } = useTheme();
  const { accent, onAccent, border, text, textMute } = colors;
  return (
    <Pressable
      role="radio"
      aria-checked={isChosen}
      onPress={() => {
        hapticImpact('light');
        onPress();
      }}
      style={[styles.option, isChosen ? { backgroundColor: accent, borderColor: accent } : { borderColor: border }]}
    >
      <Text style={[sans(15, '600'), { color: isChosen ? onAccent : text }]}>{title}</Text>
      <Text style={[sans(12), { color: isChosen ? onAccent : textMute }]}>{description}</Text>
    </Pressable>
  );
}

const styles = StyleSheet.create({
  options: { flexDirection: 'row', gap: 10 },
  option: { flex: 1, gap: 2, paddingHorizontal: 10, paddingVertical: 10, borderRadius: 12, borderWidth: 1 },
});
