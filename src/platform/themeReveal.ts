export interface ThemeReveal {
  kind: 'circularReveal';
  /** The length of the animation in milliseconds. */
  duration: number;
  /** How many frames the new look gets to render before it is revealed. */
  settleFrames: number;
  /** Where in the window the revealing circle starts; the middle when left out. */
  origin?: { x: number; y: number };
}

/** Freezes the old look on the screen, runs `change`, which sets the new theme, and then reveals the new look. */
export type RevealTheme = (change: () => void, reveal: ThemeReveal) => void;
