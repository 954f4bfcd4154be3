import { useSyncExternalStore } from 'react';
import type { ColorSchemeName, ScaledSize } from 'react-native';
// @ts-expect-error The package ships no types of its own.
import { Appearance, Dimensions } from 'react-native-web';

// react-native-web's own hooks miss changes while their component is in a hidden `Activity`. These hooks read the
// present value when it is shown again.

/**
 * A copy of the system's colour scheme that changes only when all listeners are called. The browser's own value changes
 * earlier: a component that React shows again in between would miss the change and keep the old theme.
 */
let scheme: ColorSchemeName = Appearance.getColorScheme();
const schemeFollowers = new Set<() => void>();
Appearance.addChangeListener(() => {
  scheme = Appearance.getColorScheme();
  for (const changed of [...schemeFollowers]) changed();
});

function followScheme(changed: () => void): () => void {
  schemeFollowers.add(changed);
  return () => schemeFollowers.delete(changed);
}

export const useColorScheme = (): ColorSchemeName => useSyncExternalStore(followScheme, () => scheme);

function followWindow(changed: () => void): () => void {
  const subscription = Dimensions.addEventListener('change', changed);
  return () => subscription.remove();
}

export const useWindowSize = (): ScaledSize => useSyncExternalStore(followWindow, () => Dimensions.get('window'));
