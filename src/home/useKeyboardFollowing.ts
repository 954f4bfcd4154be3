import { useEffect } from 'react';
import { useSharedValue } from 'react-native-reanimated';
import { scheduleOnRN } from 'react-native-worklets';
import {
  followersKeyboardHeight,
  KEYBOARD_ARRIVED_PT,
  keyboardCeilingFor,
  keyboardCeilingSV,
  keyboardHasArrived,
  keyboardInPlaceSV,
  keyboardLentSV,
  keyboardRestHeightSV,
  keyboardStaysUp,
  plausibleKeyboardHeight,
} from '../composer/keyboardMotion';
import { device } from '../platform/device';
import type { Keyboard } from '../platform/keyboard';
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
} from '../ui/sharedValues';

/** Whether the keyboard serves the input with this tag; an input that is not mounted has the tag 0. */
const serves = (target: number, tag: number) => tag > 0 && target === tag;

function noteWillShow({ height, target }: { height: number; target: number }): void {
  const dispatch = getStore()?.dispatch;
  if (!dispatch) return;
  const { scheduleMenuVisible, modalSheetVisible, lastKeyboardHeight } = getState().nonPersistent;
  const servesComposer = serves(target, composerInputTagSV.get()) || serves(target, flapInputTagSV.get());
  ownSessionDispatches(() => {
    dispatch(setKeyboardHeight(height));
    if (servesComposer && height !== lastKeyboardHeight) dispatch(setLastKeyboardHeight(height));
    // The keyboard takes the place of the sheet that stood in for it.
    if (scheduleMenuVisible && !modalSheetVisible && !serves(target, paneInputTagSV.get()))
      dispatch(setScheduleMenuVisible(false));
  });
}

const noteDidHide = () => ownSessionDispatches(() => void getStore()?.dispatch(setKeyboardHeight(0)));

const isStale = (height: number) => {
  'worklet';
  return !plausibleKeyboardHeight(height, keyboardTargetSV.get(), keyboardCeilingSV.get());
};

function beginMove(height: number, duration: number): void {
  'worklet';
  keyboardInteractiveSV.set(0);
  const live = liveKeyboardHeightSV.get();
  keyboardInPlaceSV.set(keyboardStaysUp(live, height) ? 1 : 0);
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
  if (height > KEYBOARD_ARRIVED_PT) keyboardLentSV.set(0);
}

function endMove(height: number): void {
  'worklet';
  keyboardInteractiveSV.set(0);
  liveKeyboardHeightSV.set(followersKeyboardHeight(height));
  keyboardSettledHeightSV.set(height);
  keyboardRestHeightSV.set(height);
  keyboardCeilingSV.set(height);
  if (!keyboardInPlaceSV.get()) return;
  const move = keyboardTransitionSV.get();
  requestAnimationFrame(() => {
    if (keyboardTransitionSV.get() === move) keyboardInPlaceSV.set(0);
  });
}

/** Feeds the values that everything at the bottom of the screen follows, and mirrors the keyboard into the store. */
export function useKeyboardFollowing(): void {
  /** 0 from the start of a move until a frame reaches its target. */
  const keyboardArrivedSV = useSharedValue(1);
  useEffect(() => {
    const keyboard: Keyboard | undefined = device().keyboard;
    const events = keyboard?.listen({ onWillShow: noteWillShow, onDidHide: noteDidHide });
    const motion = keyboard?.follow({
      onStart: ({ height, duration }) => {
        'worklet';
        beginMove(height, duration);
        keyboardArrivedSV.set(0);
      },
      onMove: ({ height }) => {
        'worklet';
        if (isStale(height)) return;
        liveKeyboardHeightSV.set(followersKeyboardHeight(height));
        if (keyboardArrivedSV.get() || !keyboardHasArrived(height, keyboardTargetSV.get())) return;
        keyboardArrivedSV.set(1);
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
        endMove(height);
      },
    });
    return () => {
      events?.remove();
      motion?.remove();
    };
  }, [keyboardArrivedSV]);
}
