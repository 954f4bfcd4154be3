import { type NavigationProp, useNavigation } from '@react-navigation/native';
import { useTranslation } from 'react-i18next';
import { StyleSheet, View } from 'react-native';
import type { RootRoutes } from '../app/routes';
import { pickMention } from '../composer/mentions';
import { mentionChipHandle, mentionChipLabel } from '../composer/mentionTokens';
import type { RosterMember } from '../sharing/listRoster';
import { hapticImpact } from '../ui/haptics';
import { ShareIcon } from '../ui/icons';
import { type ChipSetting, PersonAvatar, StripChip } from './StripChip';

interface CandidatesProps {
  candidates: readonly RosterMember[];
  assigneeIds: readonly string[];
  selfId: string | undefined;
  chip: ChipSetting;
}

/** The people who match the mention being typed. */
export function Candidates({ candidates, assigneeIds, selfId, chip }: CandidatesProps) {
  const { t } = useTranslation();
  return candidates.map((person, index) => {
    const id = person.userId.toLowerCase();
    const isAssigned = assigneeIds.includes(id);
    const isSelf = person.isSelf || id === selfId;
    const name = isSelf ? t('assign.me') : mentionChipLabel(person) || t('assign.unknownPerson');
    return (
      <StripChip
        {...chip}
        key={id}
        index={index}
        label={name}
        handle={mentionChipHandle(person)}
        emphasized={isAssigned}
        accessibilityLabel={t(isAssigned ? 'assign.pickedA11y' : 'assign.pickA11y', { name })}
        leading={<PersonAvatar person={person} tokens={chip.tokens} selected={isAssigned} />}
        onPress={() => pickMention(person.userId)}
      />
    );
  });
}

interface ShareHintProps {
  listId: string | null;
  chip: ChipSetting;
  onDismissTap(): void;
}

/** Shown in place of people while the list is not shared. A press opens the list's sharing page. */
export function ShareHint({ listId, chip, onDismissTap }: ShareHintProps) {
  const { t } = useTranslation();
  const navigation = useNavigation<NavigationProp<RootRoutes>>();
  const openShare = () => {
    if (!listId) return;
    hapticImpact('light');
    onDismissTap();
    navigation.navigate('ManageShare', { resourceType: 'list', resourceId: listId });
  };
  return (
    <StripChip
      {...chip}
      index={0}
      wide
      label={t('assign.onlyShared')}
      accessibilityLabel={t('assign.onlyShared')}
      leading={
        <View style={styles.glyph}>
          <ShareIcon size={16} color={chip.tokens.ink} />
        </View>
      }
      onPress={openShare}
    />
  );
}

const styles = StyleSheet.create({
  glyph: { width: 28, height: 28, alignItems: 'center', justifyContent: 'center' },
});
