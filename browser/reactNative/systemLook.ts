import { useSyncExternalStore } from 'react';
import type { ColorSchemeName, ScaledSize } from 'react-native';
// @ts-expect-error The package ships no types of its own.
import { Appearance, Dimensions } from 'react-native-web';

// The package's own hooks miss changes while their page is asleep in an `Activity`. These read them when it wakes.

/**
 * The browser's own value changes before any listener hears of it, and React may render between two listeners: a page
 * that wakes in that moment would keep the old theme. So this copy changes together with the calls to all listeners.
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
