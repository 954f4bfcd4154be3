import type { PanGestureConfig } from 'react-native-gesture-handler';

/** Any gesture, as relations between gestures take it; the package does not export the type. */
export type AnyGesture = Exclude<NonNullable<PanGestureConfig['block']>, unknown[]>;
