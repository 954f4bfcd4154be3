import { useEffect } from 'react';
import { cancelAnimation, type SharedValue, useSharedValue } from 'react-native-reanimated';
import { scheduleOnRN } from 'react-native-worklets';
import {
  followersKeyboardHeight,
  isNewKeyboardDuringFall,
  KEYBOARD_ARRIVED_PT,
  keyboardCeilingFor,
  keyboardCeilingSV,
  keyboardHasArrived,
  keyboardInPlaceSV,
  keyboardLentSV,
  keyboardReleasedAtSV,
  keyboardReleasedSV,
  keyboardRestHeightSV,
  keyboardStaysUp,
  plausibleKeyboardHeight,
  RELEASED_FALLING,
  RELEASED_LANDED,
  RELEASED_NONE,
} from '../composer/keyboardMotion';
import { device } from '../platform/device';
import type { Keyboard, KeyboardMotionHandlers } from '../platform/keyboard';
import { getState, getStore } from '../store/access';
import { keyboardArrived, ownSessionDispatches } from '../store/heldView';
import { setKeyboardHeight, setLastKeyboardHeight, setScheduleMenuVisible } from '../store/sessionSlice';
import {
  composerInputTagSV,
  flapInputTagSV,
  keyboardDurationSV,
  keyboardInteractiveSV,
  keyboardSettledHeightSV,
  keyboardTargetSV,
  keyboardTransitionSV,
  liveKeyboardHeightSV,
  paneInputTagSV,
} from '../ui/uiSharedValues';

/** Whether the keyboard was opened for the text field with this tag. A field that is not mounted has the tag 0. */
const serves = (target: number, tag: number) => {
  'worklet';
  return tag > 0 && target === tag;
};

const servesComposer = (target: number) => {
  'worklet';
  return serves(target, composerInputTagSV.get()) || serves(target, flapInputTagSV.get());
};

function noteWillShow({ height, target }: { height: number; target: number }): void {
  const dispatch = getStore()?.dispatch;
  if (!dispatch) return;
  const { scheduleMenuVisible, modalSheetVisible, lastKeyboardHeight } = getState().nonPersistent;
  ownSessionDispatches(() => {
    dispatch(setKeyboardHeight(height));
    if (servesComposer(target) && height !== lastKeyboardHeight) dispatch(setLastKeyboardHeight(height));
    // The action sheet had taken the keyboard's place, so it closes, unless the keyboard opens for a field inside it.
    if (scheduleMenuVisible && !modalSheetVisible && !serves(target, paneInputTagSV.get()))
      dispatch(setScheduleMenuVisible(false));
  });
}

const noteDidHide = () => ownSessionDispatches(() => void getStore()?.dispatch(setKeyboardHeight(0)));

const isReleased = () => {
  'worklet';
  return keyboardReleasedSV.get() !== RELEASED_NONE;
};

const isStale = (height: number) => {
  'worklet';
  return isReleased() || !plausibleKeyboardHeight(height, keyboardTargetSV.get(), keyboardCeilingSV.get());
};

function beginMove(height: number, duration: number): void {
  'worklet';
  keyboardInteractiveSV.set(0);
  const isUp = height > KEYBOARD_ARRIVED_PT;
  if (isUp && isReleased() && isNewKeyboardDuringFall(Date.now(), keyboardReleasedAtSV.get())) {
    keyboardReleasedSV.set(RELEASED_NONE);
    cancelAnimation(liveKeyboardHeightSV);
  }
  const live = liveKeyboardHeightSV.get();
  keyboardInPlaceSV.set(keyboardStaysUp(live, height) || isReleased() ? 1 : 0);
  keyboardCeilingSV.set(
    keyboardCeilingFor({
      rest: keyboardRestHeightSV.get(),
      live,
      target: keyboardTargetSV.get(),
      inFlight: keyboardSettledHeightSV.get() < 0,
    }),
  );
  keyboardSettledHeightSV.set(-1);
  keyboardTargetSV.set(height);
  keyboardDurationSV.set(duration);
  keyboardTransitionSV.set(keyboardTransitionSV.get() + 1);
  if (isUp) keyboardLentSV.set(0);
}

function endMove(height: number): void {
  'worklet';
  keyboardInteractiveSV.set(0);
  const isFalling = keyboardReleasedSV.get() === RELEASED_FALLING;
  if (!isFalling) liveKeyboardHeightSV.set(followersKeyboardHeight(height));
  if (keyboardReleasedSV.get() === RELEASED_LANDED) keyboardReleasedSV.set(RELEASED_NONE);
  keyboardSettledHeightSV.set(height);
  keyboardRestHeightSV.set(height);
  keyboardCeilingSV.set(height);
  if (!keyboardInPlaceSV.get() || isFalling) return;
  const move = keyboardTransitionSV.get();
  requestAnimationFrame(() => {
    if (keyboardTransitionSV.get() === move) keyboardInPlaceSV.set(0);
  });
}

/** `arrivedSV` is 0 from the start of a keyboard's move until one of its frames reaches the target height. */
export function keyboardMotionHandlers(arrivedSV: SharedValue<number>): KeyboardMotionHandlers {
  return {
    onStart: ({ height, duration, target }) => {
      'worklet';
      // A keyboard that serves another screen's field is treated as no keyboard here.
      beginMove(servesComposer(target) || serves(target, paneInputTagSV.get()) ? height : 0, duration);
      arrivedSV.set(0);
    },
    onMove: ({ height }) => {
      'worklet';
      if (isStale(height)) return;
      liveKeyboardHeightSV.set(followersKeyboardHeight(height));
      if (arrivedSV.get() || !keyboardHasArrived(height, keyboardTargetSV.get())) return;
      arrivedSV.set(1);
      scheduleOnRN(keyboardArrived, keyboardTargetSV.get());
    },
    onInteractive: ({ height }) => {
      'worklet';
      if (isStale(height)) return;
      keyboardInteractiveSV.set(1);
      liveKeyboardHeightSV.set(followersKeyboardHeight(height));
    },
    onEnd: ({ height }) => {
      'worklet';
      endMove(keyboardTargetSV.get() > 0 ? height : 0);
    },
  };
}

/** Copies the keyboard's height into the animated values that the bottom of the screen follows, and into the store. */
export function useKeyboardFollowing(): void {
  const keyboardArrivedSV = useSharedValue(1);
  useEffect(() => {
    const keyboard: Keyboard | undefined = device().keyboard;
    const events = keyboard?.listen({ onWillShow: noteWillShow, onDidHide: noteDidHide });
    const motion = keyboard?.follow(keyboardMotionHandlers(keyboardArrivedSV));
    return () => {
      events?.remove();
      motion?.remove();
    };
  }, [keyboardArrivedSV]);
}
