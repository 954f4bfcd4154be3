import { useEffect } from 'react';
import { useTranslation } from 'react-i18next';
import { Pressable, ScrollView, StyleSheet, Text, View } from 'react-native';
import Animated, { useAnimatedStyle, useSharedValue, withSpring, withTiming } from 'react-native-reanimated';
import { clamp } from '../lib/rubberBand';
import type { RosterMember } from '../sharing/listRoster';
import { displayLabel } from '../sharing/people';
import { UserAvatar } from '../sharing/UserAvatar';
import { CheckmarkStrokeIcon, PersonIcon } from '../ui/icons';
import { SPRING_SNAPPY } from '../ui/motion';
import type { MenuSurfaceTokens } from '../ui/sessionSurfaces';
import { MAX_FONT_MULTIPLIER, sans } from '../ui/typography';
import { useReduceMotion } from '../ui/useReduceMotion';
import { MenuPress } from './MenuPress';
import { PRESS_FADE, PRESS_IN, pressScaleFor } from './menuPress';
import { PaneHeader } from './PaneHeader';
import { useMenuPress } from './useMenuPress';

const PRESS_SCALE = 0.98;
const CHECK_OFF_SCALE = 0.5;
const AVATAR_SIZE = 36;
const ROW_PADDING = 10;

/** An animated value that moves to 1 when `isOn` becomes true, and back to 0 when it becomes false. */
function useShown(isOn: boolean, spring: typeof SPRING_SNAPPY) {
  const reduceMotion = useReduceMotion();
  const shown = useSharedValue(isOn ? 1 : 0);
  useEffect(() => {
    const target = isOn ? 1 : 0;
    shown.set(reduceMotion ? withTiming(target, PRESS_FADE) : withSpring(target, spring));
  }, [isOn, reduceMotion, shown, spring]);
  return shown;
}

function Check({ isOn, tokens, reduceMotion }: { isOn: boolean; tokens: MenuSurfaceTokens; reduceMotion: boolean }) {
  const on = useShown(isOn, SPRING_SNAPPY);
  const disc = useAnimatedStyle(
    () => ({
      opacity: clamp(on.get(), 0, 1),
      transform: [{ scale: reduceMotion ? 1 : CHECK_OFF_SCALE + (1 - CHECK_OFF_SCALE) * on.get() }],
    }),
    [reduceMotion],
  );
  const { accent, onAccent } = tokens;
  return (
    <View style={[styles.check, { borderColor: tokens.inkMuted }]}>
      <Animated.View style={[styles.check, styles.checkDisc, { backgroundColor: accent, borderColor: onAccent }, disc]}>
        <CheckmarkStrokeIcon size={20} strokeWidth={2.5} color={onAccent} />
      </Animated.View>
    </View>
  );
}

interface AssignRowProps {
  person: RosterMember;
  isOn: boolean;
  tokens: MenuSurfaceTokens;
  onToggle(userId: string): void;
}

function AssignRow({ person, isOn, tokens, onToggle }: AssignRowProps) {
  const { t } = useTranslation();
  const { press, handlers, reduceMotion } = useMenuPress(() => onToggle(person.userId));
  const face = useAnimatedStyle(
    () => ({ transform: [{ scale: pressScaleFor(press.get(), PRESS_SCALE, reduceMotion) }] }),
    [reduceMotion],
  );
  const band = useAnimatedStyle(() => ({ opacity: clamp(press.get(), 0, 1) }));
  const name = person.isSelf ? t('assign.me') : displayLabel(person);
  const role = person.isOwner && !person.isSelf ? t('assign.ownerTag') : '';
  return (
    <Pressable role="checkbox" aria-checked={isOn} aria-label={role ? `${name}, ${role}` : name} {...handlers}>
      <Animated.View style={[styles.band, { backgroundColor: tokens.pressedOverlay }, band]} />
      <Animated.View style={[styles.row, face]}>
        <UserAvatar {...person} uri={person.avatarUrl} size={AVATAR_SIZE} />
        <View style={styles.words}>
          <Text
            numberOfLines={1}
            maxFontSizeMultiplier={MAX_FONT_MULTIPLIER}
            style={[sans(16, '500'), styles.name, { color: tokens.ink }]}
          >
            {name}
          </Text>
          {!!role && (
            <Text
              maxFontSizeMultiplier={MAX_FONT_MULTIPLIER}
              style={[sans(13, '500'), styles.role, { color: tokens.inkMuted }]}
            >
              {role}
            </Text>
          )}
        </View>
        <Check isOn={isOn} tokens={tokens} reduceMotion={reduceMotion} />
      </Animated.View>
    </Pressable>
  );
}

function UnassignRow({ isShown, tokens, onClear }: { isShown: boolean; tokens: MenuSurfaceTokens; onClear(): void }) {
  const { t } = useTranslation();
  const clearShown = useShown(isShown, PRESS_IN);
  const fade = useAnimatedStyle(() => ({ opacity: clearShown.get() }));
  const { inkMuted } = tokens;
  return (
    <Animated.View style={fade} pointerEvents={isShown ? 'auto' : 'none'} aria-hidden={!isShown}>
      <MenuPress role="button" focusable={isShown} pressedScale={PRESS_SCALE} faceStyle={styles.row} onPress={onClear}>
        <View style={[styles.clearDisc, { backgroundColor: tokens.pressedOverlay }]}>
          <PersonIcon size={20} color={inkMuted} />
        </View>
        <Text
          numberOfLines={1}
          maxFontSizeMultiplier={MAX_FONT_MULTIPLIER}
          style={[sans(16, '500'), styles.name, styles.words, { color: inkMuted }]}
        >
          {t('assign.unassign')}
        </Text>
      </MenuPress>
    </Animated.View>
  );
}

export interface AssignPaneProps {
  people: readonly RosterMember[];
  /** The ids of the people assigned, in lower case as `normalizeAssigneeIds` returns them. */
  selectedIds: readonly string[];
  tokens: MenuSurfaceTokens;
  sideMargin: number;
  bottomInset: number;
  onToggle(userId: string): void;
  onClear(): void;
  onBack(): void;
  onDone(): void;
}

/** Where the user chooses who the task is assigned to. Each tap takes effect at once. */
export function AssignPane(props: AssignPaneProps) {
  const { people, selectedIds, tokens, sideMargin, bottomInset } = props;
  const { t } = useTranslation();
  const isSelected = ({ userId }: RosterMember) => selectedIds.includes(userId.toLowerCase());
  const only = selectedIds.length === 1 ? people.find(isSelected) : undefined;
  let subtitle = t('assign.countLabel', { count: selectedIds.length });
  if (!selectedIds.length) subtitle = t('assign.nobody');
  else if (only) subtitle = only.isSelf ? t('assign.me') : displayLabel(only);
  return (
    <>
      <PaneHeader
        title={t('assign.paneTitle')}
        subtitle={subtitle}
        actionLabel={t('assign.done')}
        onBack={props.onBack}
        onAction={props.onDone}
        tokens={tokens}
      />
      <ScrollView
        style={styles.list}
        contentContainerStyle={{
          paddingHorizontal: sideMargin - ROW_PADDING,
          paddingTop: 6,
          paddingBottom: 8 + bottomInset,
        }}
        showsVerticalScrollIndicator={false}
        keyboardShouldPersistTaps="always"
      >
        {people.map((person) => (
          <AssignRow
            key={person.userId}
            person={person}
            isOn={isSelected(person)}
            tokens={tokens}
            onToggle={props.onToggle}
          />
        ))}
        <UnassignRow isShown={selectedIds.length > 0} tokens={tokens} onClear={props.onClear} />
      </ScrollView>
    </>
  );
}

const styles = StyleSheet.create({
  list: { flex: 1, width: '100%' },
  row: { flexDirection: 'row', alignItems: 'center', gap: 12, height: 56, paddingHorizontal: ROW_PADDING },
  band: { position: 'absolute', top: 2, bottom: 2, left: 0, right: 0, borderRadius: 12 },
  words: { flex: 1, minWidth: 0 },
  name: { lineHeight: 20 },
  role: { lineHeight: 16 },
  check: { width: 24, height: 24, borderRadius: 12, borderWidth: 1.5 },
  checkDisc: { position: 'absolute', top: -1.5, left: -1.5, alignItems: 'center', justifyContent: 'center' },
  clearDisc: {
    width: AVATAR_SIZE,
    height: AVATAR_SIZE,
    borderRadius: AVATAR_SIZE / 2,
    alignItems: 'center',
    justifyContent: 'center',
  },
});
