import type { TFunction } from 'i18next';
import { useTranslation } from 'react-i18next';
import { Pressable, StyleSheet, Text, View } from 'react-native';
import { settingsStyles, Toggle } from '../ui/settingsParts';
import { mono, sans } from '../ui/typography';
import { SETTINGS } from '../ui/uiConstants';
import { useTheme } from '../ui/useTheme';
import { FaceLines, PersonFace } from './FaceLines';
import { displayLabel, displaySecondary } from './people';
import type { Role, ShareMember } from './records';

interface MemberRowProps {
  member: ShareMember;
  disabled: boolean;
  /** Whether the member may reorder the list. Null shows no switch for that. */
  canReorder: boolean | null;
  onChangeRole(role: Role): void;
  onRemove(): void;
  onCanReorder(value: boolean): void;
}

/** The status of the invitation, unless it was accepted, and the member's username or address. */
function detailOf(member: ShareMember, t: TFunction): string {
  const { status } = member;
  const standing = status === 'accepted' ? '' : t(`sharing.status.${status}`, { defaultValue: status });
  return [standing, displaySecondary(member)].filter(Boolean).join(' · ');
}

/** One member of a share that the user owns. */
export function MemberRow(props: MemberRowProps) {
  const { member, disabled, canReorder, onChangeRole, onRemove, onCanReorder } = props;
  const { t } = useTranslation();
  const { colors } = useTheme();
  const isEditor = member.role === 'editor';
  const role = t(isEditor ? 'sharing.role.editor' : 'sharing.role.viewer');
  const name = displayLabel(member) || t('sharing.attribution.someone');
  return (
    <View>
      <View style={styles.member}>
        <FaceLines face={<PersonFace person={member} size={36} />} title={name} detail={detailOf(member, t)}>
          <Pressable
            role="button"
            aria-label={`${role}, ${name}`}
            disabled={disabled}
            onPress={() => onChangeRole(isEditor ? 'viewer' : 'editor')}
            style={({ pressed }) => [
              styles.role,
              { backgroundColor: colors.pillFill },
              (disabled || pressed) && styles.dim,
            ]}
          >
            <Text style={[mono(12, '500'), { color: colors.text }]}>{role}</Text>
          </Pressable>
          <Pressable
            role="button"
            aria-label={`${t('sharing.manage.removeConfirm')}, ${name}`}
            disabled={disabled}
            hitSlop={8}
            onPress={onRemove}
            style={disabled && styles.dim}
          >
            <Text style={[sans(16), { color: colors.menuDestructive }]}>✕</Text>
          </Pressable>
        </FaceLines>
      </View>
      {canReorder !== null && (
        <Pressable
          role="switch"
          aria-checked={canReorder}
          aria-label={`${t('sharing.manage.canReorder')}, ${name}`}
          onPress={() => onCanReorder(!canReorder)}
          style={({ pressed }) => [settingsStyles.row, pressed && { backgroundColor: colors.highlight }]}
        >
          <Text style={[settingsStyles.justText, styles.switchText, { color: colors.textDim }]}>
            {t('sharing.manage.canReorder')}
          </Text>
          <Toggle value={canReorder} />
        </Pressable>
      )}
    </View>
  );
}

const styles = StyleSheet.create({
  member: { paddingHorizontal: SETTINGS.SIZE.SETTINGS_ROW_PADDING, paddingVertical: 10 },
  role: { paddingHorizontal: 12, height: 32, borderRadius: 16, justifyContent: 'center' },
  dim: { opacity: 0.5 },
  /** The text beside the switch begins exactly below the member's name. */
  switchText: { fontSize: 15, paddingLeft: 48 },
});
