import { memo } from 'react';
import { Pressable, StyleSheet, Text, View } from 'react-native';
import { GestureDetector, useTapGesture } from 'react-native-gesture-handler';
import Animated, {
  type AnimatedRef,
  type SharedValue,
  scrollTo,
  useAnimatedReaction,
  useAnimatedStyle,
  useSharedValue,
  withSpring,
  withTiming,
} from 'react-native-reanimated';
import type { Person } from '../sharing/records';
import { UserAvatar } from '../sharing/UserAvatar';
import type { AnyGesture } from '../ui/gestureTypes';
import { CrossIcon } from '../ui/icons';
import { SHORT_FADE, SPRING_SETTLE, SPRING_SNAPPY } from '../ui/motion';
import { usePressShrink } from '../ui/pressShrink';
import type { MenuSurfaceTokens } from '../ui/sessionSurfaces';
import { MAX_FONT_MULTIPLIER, sans } from '../ui/typography';
import { ASSIGNEE_STRIP_HEIGHT } from './menuRoom';
import { useStripItemArrival } from './stripFade';
import {
  TRAY_AVATAR,
  TRAY_CELL_PAD,
  TRAY_FACE,
  TRAY_FACE_TOP,
  TRAY_PRESS_SCALE,
  trayCellWidth,
  trayInfoOpacity,
  trayRevealRight,
} from './trayChips';

const LABEL_GAP = 4;
const LABEL_MAX_WIDTH = 170;
const REMOVE_WIDTH = 38;
const RAIL_WIDTH = TRAY_FACE + LABEL_GAP + LABEL_MAX_WIDTH + REMOVE_WIDTH + 8;

export interface TrayChipProps {
  id: string;
  index: number;
  person: Person | null;
  name: string;
  detail: string;
  a11yLabel: string;
  removeLabel: string;
  tokens: MenuSurfaceTokens;
  blockGestures: AnyGesture[];
  /** The id of the person whose cell is open and shows the name. */
  openSV: SharedValue<string | null>;
  stripShownSV: SharedValue<number>;
  arrival: SharedValue<number>;
  scrollRef: AnimatedRef<Animated.ScrollView>;
  scrollX: SharedValue<number>;
  viewport: number;
  reduceMotion: boolean;
  onToggle(id: string): void;
  onRemove(id: string): void;
  /** Reports the width of a fully open cell's content: the avatar, the name and the remove button. */
  onFull(id: string, width: number): void;
}

type OpenMotionProps = Pick<
  TrayChipProps,
  'id' | 'index' | 'openSV' | 'stripShownSV' | 'scrollRef' | 'scrollX' | 'viewport' | 'reduceMotion'
>;

/** Opens and closes a person's cell, and scrolls so that the cell stays in view while it widens. */
function useOpenMotion(props: OpenMotionProps) {
  const { id, index, openSV, stripShownSV, scrollRef, scrollX, viewport, reduceMotion } = props;
  const open = useSharedValue(0);
  const fade = useSharedValue(0);
  const full = useSharedValue(0);

  useAnimatedReaction(
    () => openSV.get() === id,
    (isOpen, before) => {
      if (isOpen === before || (before === null && !isOpen)) return;
      const target = isOpen ? 1 : 0;
      if (before === null || stripShownSV.get() === 0) {
        open.set(target);
        fade.set(target);
      } else if (!reduceMotion) {
        const spring = isOpen ? SPRING_SETTLE : SPRING_SNAPPY;
        open.set(withSpring(target, spring));
        fade.set(withSpring(target, spring));
      } else if (isOpen) {
        open.set(1);
        fade.set(withTiming(1, SHORT_FADE));
      } else {
        const shut = (finished?: boolean) => {
          'worklet';
          if (finished) open.set(0);
        };
        fade.set(withTiming(0, SHORT_FADE, shut));
      }
    },
    [id, reduceMotion],
  );
  // With reduced motion, `open` jumps to 1 before the cell has its full width, so the scrolling follows `fade` instead.
  useAnimatedReaction(
    () => fade.get(),
    (now, before) => {
      if (before === null || now <= before || openSV.get() !== id) return;
      const offset = trayRevealRight({ index, full: full.get(), open: open.get(), viewport });
      if (offset > scrollX.get()) scrollTo(scrollRef, offset, 0, false);
    },
    [id, index, viewport],
  );
  return { open, fade, full };
}

/** An assigned person: an avatar that widens to show the name, and a button to unassign the person. */
export const TrayChip = memo(function TrayChip(props: TrayChipProps) {
  const { id, person, name, detail, tokens } = props;
  const { open, fade, full } = useOpenMotion(props);
  const arriving = useStripItemArrival(props.arrival, props.index);
  const { shrink: avatarScale, ...avatarPress } = usePressShrink(TRAY_PRESS_SCALE);
  const { shrink: removeScale, ...removePress } = usePressShrink(TRAY_PRESS_SCALE);
  const shield = useTapGesture({ cancelsTouchesInView: false, block: props.blockGestures });

  const cell = useAnimatedStyle(() => ({ width: trayCellWidth(full.get(), open.get()) }));
  const info = useAnimatedStyle(() => ({ opacity: trayInfoOpacity(fade.get()) }));
  return (
    <GestureDetector gesture={shield} touchAction="pan-x">
      <Animated.View style={[styles.cell, cell]}>
        <Animated.View style={[styles.face, { backgroundColor: tokens.panel }, arriving]}>
          <Pressable
            role="button"
            aria-label={props.a11yLabel}
            style={StyleSheet.absoluteFill}
            onPress={() => props.onToggle(id)}
            {...avatarPress}
          />
          <View style={styles.rail} pointerEvents="box-none">
            <View
              style={styles.group}
              pointerEvents="box-none"
              onLayout={({ nativeEvent: { layout } }) => {
                full.set(layout.width);
                props.onFull(id, layout.width);
              }}
            >
              <Animated.View style={[styles.seat, avatarScale]} pointerEvents="none" aria-hidden>
                <UserAvatar
                  uri={person?.avatarUrl}
                  displayName={person?.displayName}
                  username={person?.username}
                  email={person?.email}
                  size={TRAY_AVATAR}
                />
              </Animated.View>
              <Animated.View style={[styles.labels, info]} pointerEvents="none" aria-hidden>
                <Text
                  numberOfLines={1}
                  maxFontSizeMultiplier={MAX_FONT_MULTIPLIER}
                  style={[sans(14, '600'), styles.name, { color: tokens.ink }]}
                >
                  {name}
                </Text>
                {!!detail && (
                  <Text
                    numberOfLines={1}
                    maxFontSizeMultiplier={MAX_FONT_MULTIPLIER}
                    style={[sans(11), styles.detail, { color: tokens.inkMuted }]}
                  >
                    {detail}
                  </Text>
                )}
              </Animated.View>
              <Animated.View style={info}>
                {/* Not in the tab order: the browser would scroll a closed cell sideways to show this button. */}
                <Pressable
                  role="button"
                  aria-label={props.removeLabel}
                  focusable={false}
                  onPress={() => props.onRemove(id)}
                  {...removePress}
                >
                  <Animated.View style={[styles.remove, removeScale]}>
                    <CrossIcon size={14} color={tokens.ink} />
                  </Animated.View>
                </Pressable>
              </Animated.View>
            </View>
          </View>
        </Animated.View>
      </Animated.View>
    </GestureDetector>
  );
});

const styles = StyleSheet.create({
  cell: { height: ASSIGNEE_STRIP_HEIGHT, flexGrow: 0, flexShrink: 0 },
  face: {
    position: 'absolute',
    left: TRAY_CELL_PAD,
    right: TRAY_CELL_PAD,
    top: TRAY_FACE_TOP,
    height: TRAY_FACE,
    borderRadius: TRAY_FACE / 2,
    overflow: 'hidden',
  },
  rail: { width: RAIL_WIDTH, flexDirection: 'row' },
  group: { flexDirection: 'row' },
  seat: { width: TRAY_FACE, height: TRAY_FACE, alignItems: 'center', justifyContent: 'center' },
  labels: { marginLeft: LABEL_GAP, maxWidth: LABEL_MAX_WIDTH, height: TRAY_FACE, justifyContent: 'center' },
  name: { lineHeight: 17 },
  detail: { lineHeight: 13 },
  remove: { width: REMOVE_WIDTH, height: TRAY_FACE, alignItems: 'center', justifyContent: 'center' },
});
