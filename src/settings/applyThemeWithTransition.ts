import { device } from '../platform/device';
import type { ThemeReveal } from '../platform/themeReveal';

const REVEAL = { kind: 'circularReveal', duration: 650, settleFrames: 4 } as const;

/** Reveals the new theme in a circle that grows from the touch, unless the user prefers reduced motion. */
export function applyThemeWithTransition(change: () => void, options: Partial<ThemeReveal> = {}): void {
  const { revealTheme, accessibility } = device();
  if (accessibility.reducesMotion() || !revealTheme) change();
  else revealTheme(change, { ...REVEAL, ...options });
}
