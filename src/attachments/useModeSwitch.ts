import { useState } from 'react';
import { usePanGesture } from 'react-native-gesture-handler';
import { cancelAnimation, useSharedValue, withSpring, withTiming } from 'react-native-reanimated';
import { scheduleOnRN } from 'react-native-worklets';
import { PHOTO, VIDEO } from '../db/attachmentKinds';
import { hapticSelection } from '../ui/haptics';
import { useReduceMotion } from '../ui/useReduceMotion';
import { useStableHandlers } from '../ui/useStableHandlers';
import {
  MODE_HALF_FADE,
  MODE_SPRING,
  MODE_SWIPE_SLOP,
  modeSwipeTarget,
  modeUnderFinger,
  modeVelocity,
} from './modeSwipe';

export type CameraMode = typeof PHOTO | typeof VIDEO;

interface Options {
  isSwipeable: boolean;
  /** Whether the mode must not change just now. Called each time the user chooses a mode. */
  isHeld(): boolean;
  onVideo(): void;
}

/** Photo or video mode, chosen by a tap on its word or a swipe across the picture. `modeSV` is its position, 0 or 1. */
export function useModeSwitch({ isSwipeable, isHeld, onVideo }: Options) {
  const reducesMotion = useReduceMotion();
  const [mode, setMode] = useState<CameraMode>(PHOTO);
  const modeSV = useSharedValue(0);
  const modeAtRestSV = useSharedValue(0);
  const swipeStartSV = useSharedValue(0);
  /** Distance between the centres of the words "Photo" and "Video". */
  const modeSpanSV = useSharedValue(0);
  /** With reduced motion, the words "Photo" and "Video" fade out and in when the mode changes, and do not slide. */
  const modeFadeSV = useSharedValue(0);

  const fadeTo = (index: number) => {
    'worklet';
    modeFadeSV.set(
      withTiming(1, MODE_HALF_FADE, (finished) => {
        'worklet';
        if (!finished) return;
        modeSV.set(index);
        modeFadeSV.set(withTiming(0, MODE_HALF_FADE));
      }),
    );
  };

  const choose = (chosen: CameraMode) => {
    hapticSelection();
    if (chosen === VIDEO) onVideo();
    setMode(chosen);
  };
  const selectMode = (chosen: CameraMode) => {
    if (isHeld()) return;
    choose(chosen);
    const index = chosen === VIDEO ? 1 : 0;
    modeAtRestSV.set(index);
    if (reducesMotion) fadeTo(index);
    else modeSV.set(withSpring(index, MODE_SPRING));
  };
  const handlers = useStableHandlers({
    onModeSwiped: (index: number) => {
      if (!isHeld()) return choose(index ? VIDEO : PHOTO);
      // A recording has begun, or the shots are being added, so the mode may no longer change. The old mode comes back.
      const before = 1 - index;
      modeAtRestSV.set(before);
      modeSV.set(reducesMotion ? before : withSpring(before, MODE_SPRING));
    },
  });

  const swipe = usePanGesture({
    enabled: isSwipeable,
    maxPointers: 1,
    activeOffsetX: [-MODE_SWIPE_SLOP, MODE_SWIPE_SLOP],
    failOffsetY: [-MODE_SWIPE_SLOP, MODE_SWIPE_SLOP],
    onActivate: () => {
      cancelAnimation(modeSV);
      swipeStartSV.set(modeSV.get());
    },
    onUpdate: ({ translationX }) => modeSV.set(modeUnderFinger(swipeStartSV.get(), translationX, modeSpanSV.get())),
    onDeactivate: ({ velocityX, canceled }) => {
      const rest = modeAtRestSV.get();
      const velocity = modeVelocity(velocityX, modeSpanSV.get());
      const target = canceled ? rest : modeSwipeTarget(modeSV.get(), velocity);
      if (!reducesMotion) modeSV.set(withSpring(target, { ...MODE_SPRING, velocity }));
      else if (target === rest) modeSV.set(target);
      else fadeTo(target);
      if (target === rest) return;
      modeAtRestSV.set(target);
      scheduleOnRN(handlers.onModeSwiped, target);
    },
  });
  return { mode, selectMode, swipe, modeSV, modeSpanSV, modeFadeSV };
}
