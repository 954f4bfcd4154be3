import type { ViewStyle } from 'react-native';

/**
 * Properties for a view that moves in every frame of a drag. A browser then moves its compositor layer alone, without
 * putting all layers together anew. They have no effect elsewhere.
 */
export const MOVING = { dataSet: { moving: 1 } } as object;

/** A style with the same purpose, for a view whose opacity changes in every frame. */
export const FADING = { willChange: 'opacity' } as ViewStyle;

/** Properties for a view with a pinch gesture, so that a pinch on a trackpad reaches it as well. */
export const PINCHED = { dataSet: { pinched: 1 } } as object;
