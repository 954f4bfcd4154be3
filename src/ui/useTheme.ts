import { useColorScheme } from 'react-native';
import { useSelector } from 'react-redux';
import type { RootState } from '../store/state';
import { darkTheme, lightTheme, type Theme } from './colorThemes';

/** A system that names no scheme gets the light theme. */
function themeFor(themeMode: string | null | undefined, scheme: string | null | undefined): Theme {
  return themeMode === 'dark' || (themeMode === 'system' && scheme === 'dark') ? darkTheme : lightTheme;
}

/** One of the two records themselves, so that themes may be compared by identity. */
export function useTheme(): Theme {
  const themeMode = useSelector((state: RootState) => state.settings.themeMode);
  return themeFor(themeMode, useColorScheme());
}
