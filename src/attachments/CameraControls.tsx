import { useEffect, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { ActivityIndicator, StyleSheet, Text, View } from 'react-native';
import Animated, {
  type SharedValue,
  useAnimatedStyle,
  useSharedValue,
  withSequence,
  withSpring,
} from 'react-native-reanimated';
import { VIDEO } from '../db/attachmentKinds';
import { clamp01 } from '../lib/rubberBand';
import { darkTheme } from '../ui/colorThemes';
import { hapticImpact } from '../ui/haptics';
import { Drawing } from '../ui/icons';
import { SPRING_SETTLE, SPRING_SNAPPY } from '../ui/motion';
import { mono, sans } from '../ui/typography';
import { useReduceMotion } from '../ui/useReduceMotion';
import type { CameraShot } from './cameraShots';
import { GlassButton } from './GlassButton';
import { useFollowing } from './useFollowing';

const { mediaInk, mediaControl, accent, onAccent } = darkTheme.colors;

const FLIP_SIZE = 52;
const ADD_ENTER_SCALE = 0.9;
const COUNT_POP_SCALE = 1.15;

const FLIP_SHAPE = { line: 'M4 8h11a4 4 0 0 1 4 4M20 16H9a4 4 0 0 1-4-4M7 5l-3 3 3 3M17 13l3 3-3 3', width: 2 };

const FlipIcon = ({ color }: { color: string }) => <Drawing shape={FLIP_SHAPE} color={color} />;

interface FlipButtonProps {
  /** 1 while a video is recorded. */
  recSV: SharedValue<number>;
  isRecording: boolean;
  /** Returns whether the camera was switched. */
  onFlip(): boolean;
}

export function FlipButton({ recSV, isRecording, onFlip }: FlipButtonProps) {
  const { t } = useTranslation();
  const [flips, setFlips] = useState(0);
  const flipTurnSV = useFollowing(flips, { spring: SPRING_SETTLE, overshoots: true });
  const glyph = useAnimatedStyle(() => ({
    opacity: 1 - clamp01(recSV.get()),
    transform: [{ rotate: `${flipTurnSV.get() * 180}deg` }],
  }));
  const press = () => {
    if (!onFlip()) return;
    hapticImpact('light');
    setFlips(flips + 1);
  };
  return (
    <View style={isRecording && styles.untouchable} aria-hidden={isRecording}>
      <GlassButton
        hitSlop={8}
        accessibilityLabel={t('camera.flip')}
        fill={mediaControl}
        shown={!isRecording}
        style={styles.flip}
        onPress={press}
      >
        <Animated.View style={glyph}>
          <FlipIcon color={mediaInk} />
        </Animated.View>
      </GlassButton>
    </View>
  );
}

function addLabelKey(shots: readonly CameraShot[]) {
  const videos = shots.filter(({ kind }) => kind === VIDEO).length;
  if (!videos) return 'camera.addPhotos';
  return videos === shots.length ? 'camera.addVideos' : 'camera.addItems';
}

/** The count to show. Stays at the last value above 0, so that the pill keeps its number while it fades out. */
function useShownCount(count: number) {
  const [shownCount, setShownCount] = useState(count || 1);
  if (count && count !== shownCount) setShownCount(count);
  return count || shownCount;
}

function usePop(count: number) {
  const reducesMotion = useReduceMotion();
  const countPopSV = useSharedValue(1);
  const last = useRef(count);
  useEffect(() => {
    if (count > last.current && !reducesMotion)
      countPopSV.set(withSequence(withSpring(COUNT_POP_SCALE, SPRING_SNAPPY), withSpring(1, SPRING_SNAPPY)));
    last.current = count;
  }, [count, countPopSV, reducesMotion]);
  return useAnimatedStyle(() => ({ transform: [{ scale: countPopSV.get() }] }));
}

interface AddPillProps {
  shots: readonly CameraShot[];
  isRecording: boolean;
  isAdding: boolean;
  onPress(): void;
}

/** Adds the new photos and videos to the task or note. The button appears with the first one and shows their number. */
export function AddPill({ shots, isRecording, isAdding, onPress }: AddPillProps) {
  const { t } = useTranslation();
  const reducesMotion = useReduceMotion();
  const isShown = shots.length > 0 && !isRecording;
  const count = useShownCount(shots.length);
  const addShownSV = useFollowing(isShown ? 1 : 0, { spring: SPRING_SETTLE });
  const pill = useAnimatedStyle(() => ({
    transform: [{ scale: reducesMotion ? 1 : ADD_ENTER_SCALE + (1 - ADD_ENTER_SCALE) * addShownSV.get() }],
  }));
  const content = useAnimatedStyle(() => ({ opacity: addShownSV.get() }));
  const pop = usePop(shots.length);
  return (
    <Animated.View style={[pill, !isShown && styles.untouchable]} aria-hidden={!isShown}>
      <GlassButton
        confirm
        hitSlop={8}
        accessibilityLabel={t(addLabelKey(shots), { count })}
        accessibilityState={{ busy: isAdding }}
        fill={accent}
        tint={accent}
        shown={isShown}
        style={styles.add}
        onPress={onPress}
      >
        <Animated.View style={[styles.addContent, content]}>
          <Text style={styles.addText}>{t('camera.add')}</Text>
          <Animated.View style={[styles.badge, pop]}>
            {isAdding ? <ActivityIndicator size={14} color={accent} /> : <Text style={styles.count}>{count}</Text>}
          </Animated.View>
        </Animated.View>
      </GlassButton>
    </Animated.View>
  );
}

const styles = StyleSheet.create({
  untouchable: { pointerEvents: 'none' },
  flip: { width: FLIP_SIZE, height: FLIP_SIZE, alignItems: 'center', justifyContent: 'center' },
  add: { height: 48, justifyContent: 'center', paddingLeft: 18, paddingRight: 12 },
  addContent: { flexDirection: 'row', alignItems: 'center', gap: 8 },
  addText: { ...sans(16, '600'), color: onAccent },
  badge: {
    minWidth: 24,
    height: 24,
    borderRadius: 12,
    paddingHorizontal: 6,
    alignItems: 'center',
    justifyContent: 'center',
    backgroundColor: onAccent,
  },
  count: { ...mono(13, '600'), color: accent },
});
