import { rubberBand, rubberBandSlope } from '../lib/rubberBand';

// A page turn that is refused gives a little under the finger and springs back.

const DENIED_SWIPE_GIVE = 72;
const DENIED_SWIPE_HAPTIC_TRAVEL = 32;

/** The largest part of the give that still has a travel: at its end the travel would be infinite. */
const MAX_GIVE_SHARE = 0.999;

export function deniedSwipeGive(travel: number): number {
  'worklet';
  return travel === 0 ? 0 : Math.sign(travel) * rubberBand(Math.abs(travel), DENIED_SWIPE_GIVE);
}

/** The travel that shows as this give, so that a new drag takes it up where the spring left it. */
export function deniedSwipeTravel(give: number): number {
  'worklet';
  if (give === 0) return 0;
  const shown = Math.min(Math.abs(give), DENIED_SWIPE_GIVE * MAX_GIVE_SHARE);
  const slope = rubberBandSlope(0, DENIED_SWIPE_GIVE);
  return (Math.sign(give) * (DENIED_SWIPE_GIVE / slope) * shown) / (DENIED_SWIPE_GIVE - shown);
}

/** The side whose refusal has been felt; it must come back to its start before it is felt again. */
export function deniedSwipeHapticSide(translation: number, held: number): number {
  'worklet';
  if (Math.abs(translation) >= DENIED_SWIPE_HAPTIC_TRAVEL) return translation < 0 ? -1 : 1;
  return held !== 0 && translation * held <= 0 ? 0 : held;
}

/** Whether an ordinary release would have turned the page. */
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
