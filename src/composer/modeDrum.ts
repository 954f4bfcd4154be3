import { clamp } from '../lib/rubberBand';

// The round button beside the composer has a glyph for tasks and one for notes. They lie on a drum that rolls by a
// quarter turn from one to the other.

const QUARTER_TURN = 90;
/** The drum's radius, as a fraction of the button's size. */
const DRUM_RADIUS = 0.5;
export const DRUM_PERSPECTIVE = 240;
/** With reduced motion, the new glyph starts to fade in at this fraction of the transition. */
const CROSSFADE_FROM = 0.55;
const AT_REST = 0.001;

/** The side from which a roll to the other glyph starts. A roll that is reversed halfway keeps its starting side. */
export function rollOrigin(progress: number, restingAt: number, origin: number): number {
  'worklet';
  return Math.abs(progress - restingAt) < AT_REST ? restingAt : origin;
}

export function drumGlyphFrame(swap: number, from: number, side: number, size: number, reduceMotion: boolean) {
  'worklet';
  if (reduceMotion) {
    const toward = side === 1 ? swap : 1 - swap;
    const opacity = clamp((toward - CROSSFADE_FROM) / (1 - CROSSFADE_FROM), 0, 1);
    return { translateY: 0, rotateX: '0deg', scale: 1, opacity };
  }
  const travel = Math.abs(swap - from);
  const angle = (side === from ? travel : travel - 1) * QUARTER_TURN;
  const turned = Math.min(1, Math.abs(angle) / QUARTER_TURN);
  return {
    translateY: size * DRUM_RADIUS * Math.sin((angle * Math.PI) / 180),
    rotateX: `${-angle}deg`,
    scale: 1 - 0.2 * turned,
    opacity: 1 - turned,
  };
}
