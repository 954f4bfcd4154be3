import { device } from '../platform/device';
import type { ThemeReveal } from '../platform/themeReveal';

const REVEAL = { kind: 'circularReveal', duration: 650, settleFrames: 4 } as const;

/** The new look grows from the finger over the old one; at once where less motion is wished. */
export function applyThemeWithTransition(change: () => void, options: Partial<ThemeReveal> = {}): void {
  const { revealTheme, accessibility } = device();
  if (accessibility.reducesMotion() || !revealTheme) change();
  else revealTheme(change, { ...REVEAL, ...options });
}
