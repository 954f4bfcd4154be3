import type { ViewStyle } from 'react-native';

/**
 * Properties for a view that moves in every frame of a drag. A browser then moves only this view's compositor layer,
 * without composing all layers anew. Outside browsers they have no effect.
 */
export const MOVING = { dataSet: { moving: 1 } } as object;

/** A style for a view whose opacity changes in every frame: a browser gives it a compositor layer of its own. */
export const FADING = { willChange: 'opacity' } as ViewStyle;

/** Properties for a view with a pinch gesture, so that a pinch on a trackpad reaches it as well. */
export const PINCHED = { dataSet: { pinched: 1 } } as object;
