import { useSyncExternalStore } from 'react';
import type { ColorSchemeName, ScaledSize } from 'react-native';
// @ts-expect-error The package ships no types of its own.
import { Appearance, Dimensions } from 'react-native-web';

// The package's own hooks keep what they were told last. A page that sleeps is told nothing; these look anew when it wakes.

/**
 * The browser's own answer turns before anyone is told, and React draws between one listener and the next: a page that wakes
 * in that moment would keep the old theme. So the answer turns here, and all are told in one go.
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
