import { Easing, makeMutable, withTiming } from 'react-native-reanimated';
import { keyboardSettledHeightSV, keyboardTargetSV, liveKeyboardHeightSV } from '../ui/uiSharedValues';

// The one model of the keyboard's motion that everything at the bottom of the screen follows. Read and written on the
// UI thread.

/** A height this close to its target, in points, counts as arrived. */
export const KEYBOARD_ARRIVED_PT = 0.5;

/**
 * When the user has pulled the keyboard down and let go, the device may announce that same keyboard once more. An
 * announcement within this time does not stop the keyboard's fall.
 */
const REANNOUNCE_MS = 50;
export const RELEASED_FALL_MS = 280;
export const RELEASED_NONE = 0;
/** The app animates the keyboard's fall itself, and ignores the heights that the device reports. */
export const RELEASED_FALLING = 1;
/** The app's animation has ended, but the device's keyboard has not settled yet. */
export const RELEASED_LANDED = 2;

/** 1 while the views that follow the keyboard stick to it without animating. */
export const keyboardInPlaceSV = makeMutable(0);
export const keyboardRestHeightSV = makeMutable(0);
/** Reported keyboard heights above both this value and the current move's target are stale, and ignored. */
export const keyboardCeilingSV = makeMutable(0);
/** 1 while the composer gave the keyboard up for the media viewer and expects it back. */
export const keyboardLentSV = makeMutable(0);
export const keyboardReleasedSV = makeMutable(RELEASED_NONE);
export const keyboardReleasedAtSV = makeMutable(0);

export function keyboardCeilingFor({
  rest,
  live,
  target,
  inFlight,
}: {
  rest: number;
  live: number;
  target: number;
  inFlight: boolean;
}): number {
  'worklet';
  return Math.max(rest, live, inFlight ? target : 0);
}

/** False for a stale frame: one whose height exceeds both the target and the ceiling. */
export function plausibleKeyboardHeight(height: number, target: number, ceiling: number): boolean {
  'worklet';
  return height <= Math.max(target, ceiling) + 1;
}

export function followersKeyboardHeight(height: number): number {
  'worklet';
  return Math.max(height, 0);
}

export function keyboardHasArrived(height: number, target: number): boolean {
  'worklet';
  return Math.abs(height - target) <= KEYBOARD_ARRIVED_PT;
}

export function keyboardStaysUp(live: number, target: number): boolean {
  'worklet';
  return live > 1 && target > 1;
}

/** Whether the list pills follow a falling keyboard frame by frame. They do so only if it leaves for good. */
export function keyboardFallFollowed(target: number, lent: number): boolean {
  'worklet';
  return target <= KEYBOARD_ARRIVED_PT && !lent;
}

export function isNewKeyboardDuringFall(now: number, releasedAt: number): boolean {
  'worklet';
  return now - releasedAt > REANNOUNCE_MS;
}

function releasedFallLanded(settledHeight: number): number {
  'worklet';
  return settledHeight < 0 ? RELEASED_LANDED : RELEASED_NONE;
}

/** @offered Lets a keyboard that was pulled down fall the rest of the way, on devices that do not animate this. */
export function releaseKeyboard(blurField: () => void): void {
  'worklet';
  keyboardReleasedSV.set(RELEASED_FALLING);
  keyboardReleasedAtSV.set(Date.now());
  keyboardInPlaceSV.set(1);
  liveKeyboardHeightSV.set(
    withTiming(0, { duration: RELEASED_FALL_MS, easing: Easing.out(Easing.cubic) }, (finished) => {
      if (!finished) return;
      const landed = releasedFallLanded(keyboardSettledHeightSV.get());
      keyboardReleasedSV.set(landed);
      if (landed === RELEASED_NONE && keyboardTargetSV.get() <= KEYBOARD_ARRIVED_PT) keyboardInPlaceSV.set(0);
    }),
  );
  blurField();
}
