export interface ThemeReveal {
  kind: 'circularReveal';
  /** Milliseconds. */
  duration: number;
  /** How many frames the new look gets to render before it is revealed. */
  settleFrames: number;
  /** Where the circle starts, in the window; the middle when left out. */
  origin?: { x: number; y: number };
}

/** Freezes the old look, runs the change and reveals the new look over it. */
export type RevealTheme = (change: () => void, reveal: ThemeReveal) => void;
