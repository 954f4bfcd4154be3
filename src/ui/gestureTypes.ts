import type { PanGestureConfig } from 'react-native-gesture-handler';

/** Any gesture, as options like `block` accept it. The gesture package does not export this type. */
export type AnyGesture = Exclude<NonNullable<PanGestureConfig['block']>, unknown[]>;
