import { Easing, ReduceMotion } from 'react-native-reanimated';
import { STRIKE_DRAW_DURATION, SWEEP_DELAY, SWEEP_DURATION } from '../daylist/CompletionSweep';
import { SHORT_FADE, SPRING_SETTLE, SPRING_STORY, springArrivalMs } from '../ui/motion';

// Times and springs that both onboarding stories share.

/** The unit of the pauses between beats. */
export const STORY_BEAT_MS = 400;
/** The wait between the page coming to rest and the first beat. */
export const STORY_START_MS = 2000;
export const STORY_REWIND_AFTER_MS = 3200;
export const STORY_REPLAY_AFTER_MS = 1200;

export const STORY_CROSSFADE = { duration: 250, reduceMotion: ReduceMotion.Never };
/** Ends when it first reaches its target. */
export const STORY_SPRING = { ...SPRING_STORY, overshootClamping: true };
/** How much a row swells while the day under it changes. */
export const TOLVO_LIFT = 0.02;

export const STRIKE_TIMING = { duration: STRIKE_DRAW_DURATION, easing: Easing.out(Easing.cubic) };
/** From the end of the strike to the end of the band of colour that crosses a finished row. */
export const TICK_TAIL_MS = Math.round(SWEEP_DELAY + SWEEP_DURATION - STRIKE_DRAW_DURATION);

/** The time rows take to move up: a spring's, or with reduced motion a fade out and in. */
export function closeUpMs(reduceMotion: boolean): number {
  return reduceMotion ? 2 * SHORT_FADE.duration : Math.round(springArrivalMs(SPRING_SETTLE));
}
