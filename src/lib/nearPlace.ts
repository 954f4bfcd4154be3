/**
 * A moving element that is less than this many points from its resting place counts as arrived. Touches then hit it
 * where it is drawn.
 */
export const NEAR_PLACE = 8;
