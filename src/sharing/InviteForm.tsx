import { useEffect, useMemo, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { ActivityIndicator, Pressable, StyleSheet, Text, View } from 'react-native';
import { device } from '../platform/device';
import { FormButton, FormField, FormLabel } from '../ui/formParts';
import { hapticImpact } from '../ui/haptics';
import { sans } from '../ui/typography';
import { useTheme } from '../ui/useTheme';
import { FaceLines, PersonFace } from './FaceLines';
import { contactTarget, excludeMembers, isAddress, matchContacts, unlistedSearchHits } from './inviteContacts';
import { displayLabel, displaySecondary } from './people';
import { createPeopleSearch, NOBODY_FOUND } from './peopleSearch';
import { ResultSection } from './ResultSection';
import { RoleChoice } from './RoleChoice';
import type { Role, ShareMember } from './records';
import type { InviteTarget, PersonHit } from './sharesApi';
import { useRecentContacts } from './useRecentContacts';
import { isSearchableQuery, searchUsers } from './userSearch';

const NO_MEMBERS: ShareMember[] = [];

interface InviteFormProps {
  /** Resolves to true when the invitation has been sent. */
  onSubmit(target: InviteTarget, role: Role): Promise<boolean>;
  submitting: boolean;
  submitLabel?: string;
  /** The people who are in the share already, and so are not offered. */
  members?: readonly ShareMember[];
}

/** What the field shows for a person who was picked. */
function textFor(person: PersonHit): string {
  if (!person.userId) return person.email?.trim() ?? '';
  return person.username ? `@${person.username}` : displayLabel(person);
}

/** The form to choose a person to invite and what they may do. `onSubmit` sends the invitation. */
export function InviteForm({ onSubmit, submitting, submitLabel, members = NO_MEMBERS }: InviteFormProps) {
  const { t } = useTranslation();
  const [text, setText] = useState('');
  const [role, setRole] = useState<Role>('viewer');
  const [picked, setPicked] = useState<PersonHit | null>(null);
  const [found, setFound] = useState(NOBODY_FOUND);
  const [search] = useState(() => createPeopleSearch(searchUsers, setFound));
  useEffect(() => search.drop, [search]);
  const recent = useRecentContacts();

  const query = text.trim();
  const contacts = useMemo(
    () => matchContacts(excludeMembers(recent.contacts, members), query),
    [recent.contacts, members, query],
  );
  const hits = useMemo(() => unlistedSearchHits(found.hits, contacts, members), [found.hits, contacts, members]);

  const empty = () => {
    setText('');
    setPicked(null);
  };
  const pick = (person: PersonHit) => {
    hapticImpact('light');
    setPicked(person);
    setText(textFor(person));
    search.drop();
  };
  const askToRemove = (person: PersonHit) => {
    hapticImpact('medium');
    device().alerts.show({
      title: displayLabel(person) || t('sharing.attribution.someone'),
      buttons: [
        { text: t('common.cancel'), style: 'cancel' },
        {
          text: t('sharing.invite.removeContact'),
          style: 'destructive',
          onPress: () => void recent.remove(person),
        },
      ],
    });
  };

  const target = picked ? contactTarget(picked) : isAddress(query) ? { email: query } : null;
  const submit = async () => {
    if (!target || submitting || !(await onSubmit(target, role))) return;
    empty();
    search.drop();
    void recent.load();
  };

  const isNobodyFound = !found.isSearching && isSearchableQuery(query) && !contacts.length && !hits.length;
  return (
    <View style={styles.form}>
      <FormLabel text={t('sharing.invite.queryLabel')} />
      <FormField
        aria-label={t('sharing.invite.queryLabel')}
        placeholder={t('sharing.invite.queryPlaceholder')}
        value={text}
        onChangeText={(typed) => {
          setText(typed);
          setPicked(null);
          search.typed(typed);
        }}
        marked={!!picked}
        autoCapitalize="none"
        autoCorrect={false}
        autoComplete="off"
        spellCheck={false}
        keyboardType="email-address"
        enterKeyHint="done"
      />
      {picked ? (
        <PickedPerson
          person={picked}
          onClear={() => {
            hapticImpact('light');
            empty();
          }}
        />
      ) : (
        <>
          {found.isSearching && <Searching />}
          <ResultSection
            title={t('sharing.invite.contactsTitle')}
            people={contacts}
            isScrolled
            onPick={pick}
            onHold={askToRemove}
          />
          <ResultSection title={t('sharing.invite.onTolvoTitle')} people={hits} onPick={pick} />
          {isNobodyFound && <NobodyFound isAddress={isAddress(query)} />}
        </>
      )}
      <FormLabel text={t('sharing.invite.roleLabel')} />
      <RoleChoice role={role} onChange={setRole} />
      <FormButton
        primary
        label={submitLabel ?? t('sharing.invite.send')}
        disabled={!target && !submitting}
        busy={submitting}
        onPress={() => void submit()}
      />
    </View>
  );
}

function PickedPerson({ person, onClear }: { person: PersonHit; onClear(): void }) {
  const { t } = useTranslation();
  const { colors } = useTheme();
  return (
    <FaceLines
      face={<PersonFace person={person} size={28} />}
      title={displayLabel(person) || t('sharing.attribution.someone')}
      detail={displaySecondary(person)}
    >
      <Pressable role="button" aria-label={t('common.clearText')} hitSlop={8} onPress={onClear}>
        <Text style={[sans(16), { color: colors.textDim }]}>✕</Text>
      </Pressable>
    </FaceLines>
  );
}

function Searching() {
  const { t } = useTranslation();
  const { colors } = useTheme();
  return (
    <View style={styles.searching}>
      <ActivityIndicator size="small" color={colors.textHint} />
      <Text style={[sans(13), { color: colors.textMute }]}>{t('sharing.invite.searching')}</Text>
    </View>
  );
}

function NobodyFound({ isAddress: isByEmail }: { isAddress: boolean }) {
  const { t } = useTranslation();
  const { colors } = useTheme();
  return (
    <Text aria-live="polite" style={[sans(13), { color: colors.textMute }]}>
      {t(isByEmail ? 'sharing.invite.notOnTolvo' : 'sharing.invite.noMatches')}
    </Text>
  );
}

const styles = StyleSheet.create({
  form: { gap: 12 },
  searching: { flexDirection: 'row', alignItems: 'center', gap: 8 },
});
