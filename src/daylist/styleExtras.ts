import type { TextStyle, ViewStyle } from 'react-native';

// Style properties that the browser understands, but that React Native's types lack.

interface StyleExtras {
  backgroundImage?: string;
  contain?: string;
  contentVisibility?: 'visible' | 'hidden' | 'auto';
  fieldSizing?: 'content';
  overflow?: 'clip';
  overflowAnchor?: 'none';
  backgroundPositionY?: string;
  backgroundRepeat?: string;
  backgroundSize?: string;
  textIndent?: string;
  transitionDuration?: string;
  transitionProperty?: string;
  transitionTimingFunction?: string;
  /** "inherit" rather than "visible": a view that sets "visible" would show even on a hidden screen. */
  visibility?: 'inherit' | 'hidden';
  whiteSpace?: string;
  willChange?: string;
}

export const extraStyle = <Style extends ViewStyle | TextStyle>(style: StyleExtras) => style as Style;

export const EASE_OUT_CUBIC = 'cubic-bezier(0.215, 0.61, 0.355, 1)';

export function linearGradient(
  direction: 'right' | 'left' | 'bottom',
  stops: ReadonlyArray<readonly [number, string]>,
): ViewStyle {
  const colors = stops.map(([position, color]) => `${color} ${position * 100}%`).join(', ');
  return extraStyle({ backgroundImage: `linear-gradient(to ${direction}, ${colors})` });
}
