import { PALETTE, type Theme } from '../ui/colorThemes';
import { HIGHLIGHT_FILL_ALPHA_DARK, HIGHLIGHT_FILL_ALPHA_LIGHT } from './bodyMetrics';

/** "#rrggbbaa", or empty text when there is no colour to fill with. */
export function noteHighlightFill(theme: Partial<Pick<Theme, 'dark' | 'colors'>>): string {
  if (!theme.colors || !/^#[0-9a-f]{6}$/i.test(PALETTE.lime)) return '';
  const alpha = theme.dark ? HIGHLIGHT_FILL_ALPHA_DARK : HIGHLIGHT_FILL_ALPHA_LIGHT;
  return (
    PALETTE.lime.toLowerCase() +
    Math.round(alpha * 255)
      .toString(16)
      .padStart(2, '0')
  );
}
