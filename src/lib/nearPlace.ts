/**
 * A moving element that is less than this many points from its resting place counts as arrived. Until then, a touch
 * goes to what will come to rest under the finger, not to what is drawn there.
 */
export const NEAR_PLACE = 8;
