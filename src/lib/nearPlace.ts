/** So close to its place, in points, what moves is touched where it is seen. */
export const NEAR_PLACE = 8;
