import { cancelAnimation, Easing, ReduceMotion, type SharedValue, withTiming } from 'react-native-reanimated';

// A page's dot fills up as the page's story goes on. Each step (beat) of a story has one or more parts (legs). Whenever
// a leg begins, the speed of the filling is adjusted, so that the dot is full exactly at the end of the story.

export interface StoryLeg {
  /** Index of the leg's beat among all beats of the story. */
  beat: number;
  leg: string;
  ms: number;
}

const PILL_TIMING = { easing: Easing.linear, reduceMotion: ReduceMotion.Never };

/** The time from the start of a leg (a part of a story) to the end of the story; 0 if the story has no such leg. */
export function legsLeftMs(legs: readonly StoryLeg[], beat: number, leg: string): number {
  const first = legs.findIndex((candidate) => candidate.beat === beat && candidate.leg === leg);
  return first < 0 ? 0 : legs.slice(first).reduce((sum, { ms }) => sum + ms, 0);
}

function run(value: SharedValue<number>, to: number, duration: number): void {
  cancelAnimation(value);
  value.set(withTiming(to, { ...PILL_TIMING, duration }));
}

export function fillPill(value: SharedValue<number>, legs: readonly StoryLeg[], beat: number, leg: string): void {
  run(value, 1, legsLeftMs(legs, beat, leg));
}

export function rewindPill(value: SharedValue<number>, ms: number): void {
  run(value, 0, ms);
}
