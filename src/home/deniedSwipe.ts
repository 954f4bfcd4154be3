import { rubberBand, rubberBandSlope } from '../lib/rubberBand';

// While pages may not turn, a swipe moves the page a little, like a rubber band, and it springs back.

const DENIED_SWIPE_GIVE = 72;
const DENIED_SWIPE_HAPTIC_TRAVEL = 32;

/**
 * `deniedSwipeTravel` limits the page's offset to this share of `DENIED_SWIPE_GIVE`. For the full offset, it would
 * return an infinite finger travel.
 */
const MAX_GIVE_SHARE = 0.999;

export function deniedSwipeGive(travel: number): number {
  'worklet';
  return travel === 0 ? 0 : Math.sign(travel) * rubberBand(Math.abs(travel), DENIED_SWIPE_GIVE);
}

/**
 * The inverse of `deniedSwipeGive`: the finger travel that leads to this page offset. A new drag uses it to take over a
 * page that is still springing back.
 */
export function deniedSwipeTravel(give: number): number {
  'worklet';
  if (give === 0) return 0;
  const shown = Math.min(Math.abs(give), DENIED_SWIPE_GIVE * MAX_GIVE_SHARE);
  const slope = rubberBandSlope(0, DENIED_SWIPE_GIVE);
  return (Math.sign(give) * (DENIED_SWIPE_GIVE / slope) * shown) / (DENIED_SWIPE_GIVE - shown);
}

/**
 * The direction in which this drag has triggered a haptic: −1, 1, or 0 for none. It is reset to 0 when the finger is
 * back where it began, so that the haptic can play again.
 */
export function deniedSwipeHapticSide(translation: number, held: number): number {
  'worklet';
  if (Math.abs(translation) >= DENIED_SWIPE_HAPTIC_TRAVEL) return translation < 0 ? -1 : 1;
  return held !== 0 && translation * held <= 0 ? 0 : held;
}

/** Whether this release would have turned the page if pages could turn. */
export function deniedSwipeTurnsPage(
  translation: number,
  velocityX: number,
  flingVelocity: number,
  pageSize: number,
): boolean {
  'worklet';
  if (pageSize <= 0) return false;
  const thrown = Math.abs(velocityX) > flingVelocity ? (Math.sign(velocityX) * pageSize) / 2 : 0;
  return Math.round((translation + thrown) / pageSize) !== 0;
}

export function deniedSwipeReleaseVelocity(travel: number, velocityX: number): number {
  'worklet';
  return velocityX * rubberBandSlope(Math.abs(travel), DENIED_SWIPE_GIVE);
}
