export interface ThemeReveal {
  kind: 'circularReveal';
  /** Milliseconds. */
  duration: number;
  /** Frames that the new look gets to draw itself before it is shown. */
  settleFrames: number;
  /** In the window; the middle when left out. */
  origin?: { x: number; y: number };
}

/** Holds the old look still, runs the change and reveals the new look over it. */
export type RevealTheme = (change: () => void, reveal: ThemeReveal) => void;
