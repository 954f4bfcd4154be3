import { clamp } from '../lib/rubberBand';

// A pane slides in from the right over the grid, which moves a shorter way to the left and fades out. The progress is 0
// while the grid shows and 1 while a pane does; the spring takes it a little beyond either end.

const PANE_PARALLAX = 0.3;
/** The progress at which the grid has faded out. */
const PANE_EXIT_SHARE = 0.7;
export const PANE_FADE_MS = 150;
const PANE_DAMPING_RATIO = 0.8;

const STIFFNESS = ((2 * Math.PI) / 0.2) ** 2;
export const PANE_SPRING = { mass: 1, stiffness: STIFFNESS, damping: 2 * PANE_DAMPING_RATIO * Math.sqrt(STIFFNESS) };

export interface PaneFrame {
  translateX: number;
  opacity: number;
}

export function gridPaneFrame(progress: number, width: number, reduceMotion: boolean): PaneFrame {
  'worklet';
  if (reduceMotion) return { translateX: 0, opacity: clamp(1 - progress, 0, 1) };
  return { translateX: -PANE_PARALLAX * width * progress, opacity: clamp(1 - progress / PANE_EXIT_SHARE, 0, 1) };
}

export function pushedPaneFrame(progress: number, width: number, reduceMotion: boolean): PaneFrame {
  'worklet';
  if (reduceMotion) return { translateX: 0, opacity: clamp(progress, 0, 1) };
  return { translateX: (1 - progress) * width, opacity: 1 };
}
