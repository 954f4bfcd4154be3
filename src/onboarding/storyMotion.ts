import { Easing, ReduceMotion } from 'react-native-reanimated';
import { STRIKE_DRAW_DURATION, SWEEP_DELAY, SWEEP_DURATION } from '../daylist/CompletionSweep';
import { SHORT_FADE, SPRING_SETTLE, SPRING_STORY, springArrivalMs } from '../ui/motion';

// Times and springs that both onboarding stories share.

/** The pauses between the steps of a story are multiples of this. */
export const STORY_BEAT_MS = 400;
/** How long a page must rest on the screen before its story begins. */
export const STORY_START_MS = 2000;
export const STORY_REWIND_AFTER_MS = 3200;
export const STORY_REPLAY_AFTER_MS = 1200;

export const STORY_CROSSFADE = { duration: 250, reduceMotion: ReduceMotion.Never };
/** A spring that stops when it first reaches its target, instead of swinging beyond it. */
export const STORY_SPRING = { ...SPRING_STORY, overshootClamping: true };
/** Rows of unfinished tasks are enlarged by this share while the demo slides to the next day. */
export const TOLVO_LIFT = 0.02;

export const STRIKE_TIMING = { duration: STRIKE_DRAW_DURATION, easing: Easing.out(Easing.cubic) };
/** Once a finished task's title is struck through, the band of colour needs this much longer to cross the row. */
export const TICK_TAIL_MS = Math.round(SWEEP_DELAY + SWEEP_DURATION - STRIKE_DRAW_DURATION);

/** How long rows take to move up. With reduced motion they fade out, and fade in at their new place. */
export function closeUpMs(reduceMotion: boolean): number {
  return reduceMotion ? 2 * SHORT_FADE.duration : Math.round(springArrivalMs(SPRING_SETTLE));
}
