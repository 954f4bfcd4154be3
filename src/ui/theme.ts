import { useColorScheme } from 'react-native';
import { useSelector } from 'react-redux';
import type { RootState } from '../store/state';

export const PALETTE = {
  cream: '#fbefbe',
  sand: '#dbcca8',
  sage: '#aebcb2',
  lime: '#f1fd9a',
  gold: '#f2c14e',
  orange: '#ef7c2a',
  gray: '#cfd5da',
  periwinkle: '#6b8cef',
  terracotta: '#de6e58',
  offWhite: '#ededeb',
  espresso: '#2b1a0d',
};

/** Lightbox, camera and video player are dark in both themes. */
const MEDIA = {
  mediaBackdrop: '#000000',
  mediaInk: '#ffffff',
  mediaInkDim: 'rgba(255,255,255,0.7)',
  mediaPill: 'rgba(0,0,0,0.45)',
  mediaControl: 'rgba(255,255,255,0.14)',
  mediaRecord: '#ff3b30',
};

export const lightTheme = {
  dark: false,
  colors: {
    bgCanvas: '#f7f5ef',
    bgChrome: '#ebe8df',
    bgRaised: '#ffffff',
    text: '#2b1a0d',
    textDim: '#6b5b4c',
    textMute: '#978779',
    red: '#c8503a',
    listBlue: '#4a6cc4',
    listCoral: '#c25640',
    listGreen: '#6d8a4a',
    listAmber: '#b07d29',
    listPink: '#b0567f',
    line2: 'rgba(43,26,13,0.12)',
    line3: 'rgba(43,26,13,0.07)',
    overdueFill: 'rgba(200,80,58,0.12)',
    overdueInk: '#a13f2d',
    chromeFill: '#ffffff',
    chromeEdge: 'rgba(43,26,13,0.10)',
    chromeFillSoft: 'rgba(255,255,255,0.70)',
    pillFill: 'rgba(43,26,13,0.06)',
    accent: '#3d7a1f',
    onAccent: '#ffffff',
    accentInk: '#3d7a1f',
    accentSoft: 'rgba(61,122,31,0.12)',
    accentBlue: '#4a6cc4',
    accentGlint: '#ffffff',
    ...MEDIA,
    background: '#f7f5ef',
    surface: '#ffffff',
    surfaceSecondary: '#ebe8df',
    textPrimary: '#2b1a0d',
    textSecondary: '#6b5b4c',
    textHint: '#978779',
    textDisabled: '#c3b7a8',
    border: 'rgba(43,26,13,0.12)',
    separator: 'rgba(43,26,13,0.07)',
    checkbox: '#c3b7a8',
    highlight: 'rgba(43,26,13,0.05)',
    backdrop: 'rgba(20, 13, 7, 0.95)',
    menuText: '#2b1a0d',
    menuDestructive: '#c8503a',
    icon: '#2b1a0d',
  },
};

export type Theme = typeof lightTheme;
export type ThemeColors = Theme['colors'];

export const darkTheme: Theme = {
  dark: true,
  colors: {
    bgCanvas: PALETTE.espresso,
    bgChrome: '#1c1008',
    bgRaised: '#372414',
    text: '#f4ece0',
    textDim: '#b3a293',
    textMute: '#7d6d5f',
    red: '#e0705a',
    listBlue: PALETTE.periwinkle,
    listCoral: PALETTE.terracotta,
    listGreen: '#9bb56a',
    listAmber: PALETTE.gold,
    listPink: '#d97fae',
    line2: 'rgba(244,236,224,0.12)',
    line3: 'rgba(244,236,224,0.07)',
    overdueFill: 'rgba(224,112,90,0.16)',
    overdueInk: '#e58673',
    chromeFill: '#3d2917',
    chromeEdge: 'rgba(244,236,224,0.14)',
    chromeFillSoft: 'rgba(61,41,23,0.76)',
    pillFill: 'rgba(244,236,224,0.08)',
    accent: PALETTE.lime,
    onAccent: '#2b1a0d',
    accentInk: PALETTE.lime,
    accentSoft: 'rgba(241,253,154,0.18)',
    accentBlue: PALETTE.periwinkle,
    accentGlint: '#ffffff',
    ...MEDIA,
    background: PALETTE.espresso,
    surface: '#372414',
    surfaceSecondary: '#422d1a',
    textPrimary: '#f4ece0',
    textSecondary: '#b3a293',
    textHint: '#7d6d5f',
    textDisabled: '#5c4c3e',
    border: 'rgba(244,236,224,0.12)',
    separator: 'rgba(244,236,224,0.07)',
    checkbox: '#7d6d5f',
    highlight: 'rgba(244,236,224,0.07)',
    backdrop: 'rgba(0,0,0,0.5)',
    menuText: '#f4ece0',
    menuDestructive: '#e0705a',
    icon: '#f4ece0',
  },
};

/** A system that names no scheme gets the light theme. */
function themeFor(themeMode: string | null | undefined, scheme: string | null | undefined): Theme {
  return themeMode === 'dark' || (themeMode === 'system' && scheme === 'dark') ? darkTheme : lightTheme;
}

/** One of the two records themselves, so that themes may be compared by identity. */
export function useTheme(): Theme {
  const themeMode = useSelector((state: RootState) => state.settings.themeMode);
  return themeFor(themeMode, useColorScheme());
}
