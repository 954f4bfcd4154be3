import { useNavigation } from '@react-navigation/native';
import { useLayoutEffect } from 'react';

/** The title in the header above the screen, in the language of the moment. */
export function useScreenTitle(title: string): void {
  const navigation = useNavigation();
  useLayoutEffect(() => navigation.setOptions({ headerTitle: title }), [navigation, title]);
}
