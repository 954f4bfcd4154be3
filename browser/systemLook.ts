import { useSyncExternalStore } from 'react';
import type { ColorSchemeName, ScaledSize } from 'react-native';
// @ts-expect-error The package ships no types of its own.
import { Appearance, Dimensions } from 'react-native-web';

// The package's own hooks keep what they were told last. A page that sleeps is told nothing; these look anew when it wakes.

function followScheme(changed: () => void): () => void {
  const { remove } = Appearance.addChangeListener(() => changed());
  return remove;
}

export const useColorScheme = (): ColorSchemeName => useSyncExternalStore(followScheme, Appearance.getColorScheme);

function followWindow(changed: () => void): () => void {
  const subscription = Dimensions.addEventListener('change', changed);
  return () => subscription.remove();
}

export const useWindowSize = (): ScaledSize => useSyncExternalStore(followWindow, () => Dimensions.get('window'));
