import type { ViewStyle } from 'react-native';

/**
 * Properties for a view that moves in every frame of a drag. The browser moves its compositor layer then, and composes
 * nothing anew; elsewhere they mean nothing.
 */
export const MOVING = { dataSet: { moving: 1 } } as object;

/** A style for what fades: the same for its opacity. */
export const FADING = { willChange: 'opacity' } as ViewStyle;

/** Properties for a view that answers two fingers, so that a trackpad's reach it as well. */
export const PINCHED = { dataSet: { pinched: 1 } } as object;
