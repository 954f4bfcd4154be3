import type { ReactNode } from 'react';
import { Pressable, StyleSheet, Text, View } from 'react-native';
import { GestureDetector, useTapGesture } from 'react-native-gesture-handler';
import Animated, { type SharedValue } from 'react-native-reanimated';
import type { Person } from '../sharing/records';
import { UserAvatar } from '../sharing/UserAvatar';
import type { AnyGesture } from '../ui/gestureTypes';
import { CheckmarkStrokeIcon } from '../ui/icons';
import type { MenuSurfaceTokens } from '../ui/sessionSurfaces';
import { MAX_FONT_MULTIPLIER, sans } from '../ui/typography';
import { useStripItemArrival } from './stripFade';

export interface StripChipProps {
  /** The chip's position among the others. The chips appear in this order. */
  index: number;
  arrival: SharedValue<number>;
  tokens: MenuSurfaceTokens;
  /** Gestures that a press on the chip must not trigger. */
  blockGestures: AnyGesture[];
  onPress(): void;
  accessibilityLabel: string;
  leading: ReactNode;
  label: string;
  handle?: string;
  emphasized?: boolean;
  /** The label may take all the room that it needs. */
  wide?: boolean;
}

/** The props that are the same for all chips of one strip. */
export type ChipSetting = Pick<StripChipProps, 'tokens' | 'arrival' | 'blockGestures'>;

/** A rounded button in the strip above the list pills. */
export function StripChip(props: StripChipProps) {
  const { tokens, label, handle, emphasized, wide } = props;
  const arriving = useStripItemArrival(props.arrival, props.index);
  const shield = useTapGesture({ cancelsTouchesInView: false, block: props.blockGestures });
  return (
    <GestureDetector gesture={shield} touchAction="pan-x">
      <Animated.View style={arriving}>
        <Pressable
          role="button"
          aria-label={props.accessibilityLabel}
          onPress={props.onPress}
          style={({ pressed }) => [styles.chip, { backgroundColor: tokens.panel }, pressed && styles.pressed]}
        >
          {props.leading}
          <View style={!wide && styles.narrow}>
            <Text
              numberOfLines={1}
              maxFontSizeMultiplier={MAX_FONT_MULTIPLIER}
              style={[sans(14, emphasized ? '700' : '600'), styles.label, { color: tokens.ink }]}
            >
              {label}
            </Text>
            {!!handle && (
              <Text
                numberOfLines={1}
                maxFontSizeMultiplier={MAX_FONT_MULTIPLIER}
                style={[sans(11), styles.handle, { color: tokens.inkMuted }]}
              >
                {handle}
              </Text>
            )}
          </View>
        </Pressable>
      </Animated.View>
    </GestureDetector>
  );
}

interface PersonAvatarProps {
  person: Person;
  tokens: MenuSurfaceTokens;
  /** Marks the person as assigned. */
  selected: boolean;
}

export function PersonAvatar({ person, tokens, selected }: PersonAvatarProps) {
  const { avatarUrl, displayName, username, email } = person;
  return (
    <View>
      <UserAvatar uri={avatarUrl} displayName={displayName} username={username} email={email} size={28} />
      {selected && (
        <View style={[styles.badge, { backgroundColor: tokens.ink, borderColor: tokens.panel }]}>
          <CheckmarkStrokeIcon size={10} strokeWidth={3.5} color={tokens.panel} />
        </View>
      )}
    </View>
  );
}

const styles = StyleSheet.create({
  chip: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 8,
    height: 40,
    borderRadius: 20,
    paddingLeft: 6,
    paddingRight: 12,
  },
  pressed: { opacity: 0.8 },
  narrow: { maxWidth: 140 },
  label: { lineHeight: 17 },
  handle: { lineHeight: 13 },
  badge: {
    position: 'absolute',
    right: -3,
    bottom: -3,
    width: 14,
    height: 14,
    borderRadius: 7,
    borderWidth: 1.5,
    alignItems: 'center',
    justifyContent: 'center',
  },
});
