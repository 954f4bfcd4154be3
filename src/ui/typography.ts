import type { TextStyle } from 'react-native';

const FACES = { regular: 'Inter-Regular', medium: 'Inter-Medium', semibold: 'Inter-SemiBold', bold: 'Inter-Bold' };

/** The interface has no monospaced face. Where digits must line up, `mono` is combined with tabular figures. */
export const FONTS = { sans: FACES, mono: FACES, display: 'Inter-Bold' };

/** Letter spacing of the interface, in points. */
export const TRACKING = { tight: 0, normal: 0.2, wide: 0.5, wider: 0.9, hero: 0.55 };

export const TABULAR: TextStyle = { fontVariant: ['tabular-nums'] };

/** How far the system's font size may enlarge the app's text. */
export const MAX_FONT_MULTIPLIER = 1.3;

/** The typeface of text that users typed, and of the fields for it. */
const USER_TYPE = { ...FACES, italic: 'Inter-Italic', boldItalic: 'Inter-BoldItalic', trackingEm: -0.0067 };

const FACE_OF_WEIGHT: Record<string, keyof typeof FACES> = {
  '500': 'medium',
  '600': 'semibold',
  '700': 'bold',
  '800': 'bold',
  '900': 'bold',
  bold: 'bold',
};

export function sans(size: number, weight = '400', extra?: TextStyle): TextStyle {
  return { fontFamily: FONTS.sans[FACE_OF_WEIGHT[weight] ?? 'regular'], fontSize: size, ...extra };
}

export function mono(size: number, weight = '400', extra?: TextStyle): TextStyle {
  return { fontFamily: FONTS.mono[FACE_OF_WEIGHT[weight] ?? 'regular'], fontSize: size, ...TABULAR, ...extra };
}

/** There are only two italic fonts: semibold and heavier weights use the bold one. */
function userFace(weight: number, italic: boolean): string {
  if (italic) return weight >= 600 ? USER_TYPE.boldItalic : USER_TYPE.italic;
  if (weight >= 700) return USER_TYPE.bold;
  if (weight >= 600) return USER_TYPE.semibold;
  return weight >= 500 ? USER_TYPE.medium : USER_TYPE.regular;
}

export function userText(
  size: number,
  { weight = '400', italic = false }: { weight?: string | number; italic?: boolean } = {},
  extra?: TextStyle,
): TextStyle {
  const number = weight === 'bold' ? 700 : Number(weight) || 400;
  return { fontFamily: userFace(number, italic), fontSize: size, letterSpacing: USER_TYPE.trackingEm * size, ...extra };
}

/** @offered The extra style for a text with this line height: none, since lines keep the height of their font. */
export function cappedLine(_lineHeight: number): TextStyle {
  return {};
}
