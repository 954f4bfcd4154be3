import { useTranslation } from 'react-i18next';
import { StyleSheet, View } from 'react-native';
import { FormButton } from '../ui/formParts';
import { SettingsCardSection } from '../ui/settingsParts';
import { useTheme } from '../ui/useTheme';
import { InviteForm } from './InviteForm';
import { MemberRow } from './MemberRow';
import { ReorderPolicyRows } from './ReorderPolicyRows';
import type { OwnedShare } from './records';
import { showsReorderControls } from './shareReorderRules';
import { useReorderWrites } from './useReorderWrites';
import type { useShareOperations } from './useShareOperations';

interface OwnerViewProps {
  share: OwnedShare;
  operations: ReturnType<typeof useShareOperations>;
  setMessage(text: string): void;
}

/** The management of a share that the user owns: its people, what each may do, and a form to invite more. */
export function OwnerView({ share, operations, setMessage }: OwnerViewProps) {
  const { t } = useTranslation();
  const { colors } = useTheme();
  const { isBusy } = operations;
  const order = useReorderWrites(share, setMessage);
  return (
    <View>
      <SettingsCardSection title={t('sharing.manage.peopleTitle')}>
        {share.members.map((member) => (
          <MemberRow
            key={member.id}
            member={member}
            disabled={isBusy}
            canReorder={order.canReorder(member)}
            onChangeRole={(role) => operations.changeRole(share, member, role)}
            onRemove={() => operations.remove(share, member)}
            onCanReorder={(value) => order.setCanReorder(member, value)}
          />
        ))}
      </SettingsCardSection>
      {showsReorderControls(share) && (
        <SettingsCardSection title={t('sharing.manage.reorderTitle')} footer={t('sharing.manage.reorderFooter')}>
          <ReorderPolicyRows policy={order.policy} onPick={order.pickPolicy} />
        </SettingsCardSection>
      )}
      <SettingsCardSection title={t('sharing.manage.invitePeople')}>
        <View style={styles.invite}>
          <InviteForm
            members={share.members}
            submitting={isBusy}
            onSubmit={(target, role) => operations.invite(share, target, role)}
          />
        </View>
      </SettingsCardSection>
      <FormButton
        label={t('sharing.manage.stopSharing')}
        color={colors.menuDestructive}
        busy={isBusy}
        onPress={() => operations.stop(share)}
      />
    </View>
  );
}

const styles = StyleSheet.create({
  invite: { padding: 14, paddingTop: 6 },
});
