import { useColorScheme } from 'react-native';
import { useSelector } from 'react-redux';
import type { RootState } from '../store/state';
import { darkTheme, lightTheme, type Theme } from './colorThemes';

/** A system that names no scheme gets the light theme. */
function themeFor(themeMode: string | null | undefined, scheme: string | null | undefined): Theme {
  return themeMode === 'dark' || (themeMode === 'system' && scheme === 'dark') ? darkTheme : lightTheme;
}

/** Always returns one of the two theme objects themselves, so that themes can be compared by identity. */
export function useTheme(): Theme {
  const themeMode = useSelector((state: RootState) => state.settings.themeMode);
  return themeFor(themeMode, useColorScheme());
}
