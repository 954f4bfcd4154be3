/** Closer than this many points to its resting place, a moving element is touched where it is seen. */
export const NEAR_PLACE = 8;
