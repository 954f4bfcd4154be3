import { STORY_BEAT_MS } from './storyMotion';
import type { StoryLeg } from './storyPill';

// The first page's story: at night, finished tasks slide away with their day, and the others move up into the next day.

export interface DemoTask {
  id: string;
  titleKey: string;
  done: boolean;
}

export interface DemoState {
  /** The weekday, 0 for Sunday. */
  day: number;
  /** Nights passed since the story began. */
  night: number;
  /** In the order of their rows. */
  tasks: DemoTask[];
}

export interface PlacedTask extends DemoTask {
  slot: number;
}

const DEMO_ROWS: readonly DemoTask[] = [
  { id: 'coffee', titleKey: 'onboarding.demo.coffee', done: true },
  { id: 'plants', titleKey: 'onboarding.demo.plants', done: false },
  { id: 'grandma', titleKey: 'onboarding.demo.grandma', done: false },
];
export const DEMO_ROW_COUNT = DEMO_ROWS.length;

export type StoryBeat = { beat: 'night' } | { beat: 'tick'; id: string };
export const STORY: readonly StoryBeat[] = [{ beat: 'night' }, { beat: 'tick', id: 'plants' }, { beat: 'night' }];

export const MIDNIGHT_HOLD_MS = STORY_BEAT_MS;
/** The pause after the rows have moved up and before the sun rises. */
export const SETTLED_HOLD_MS = STORY_BEAT_MS;

export function initialDemo(day: number): DemoState {
  return { day, night: 0, tasks: DEMO_ROWS.map((task) => ({ ...task })) };
}

/** Returns the same object when there is nothing to tick. */
export function tickTask(state: DemoState, id: string): DemoState {
  if (!state.tasks.some((task) => task.id === id && !task.done)) return state;
  return { ...state, tasks: state.tasks.map((task) => (task.id === id ? { ...task, done: true } : task)) };
}

export const placed = (tasks: readonly DemoTask[]): PlacedTask[] => tasks.map((task, slot) => ({ ...task, slot }));

export function passNight(state: DemoState): { state: DemoState; leaving: PlacedTask[] } {
  return {
    state: { day: (state.day + 1) % 7, night: state.night + 1, tasks: state.tasks.filter(({ done }) => !done) },
    leaving: placed(state.tasks).filter(({ done }) => done),
  };
}

interface LegTimes {
  /** How long the sky takes from noon to midnight, and from midnight to noon. */
  clockMs: number;
  slideMs: number;
  closeUpMs: number;
  strikeMs: number;
  holdBefore(beat: StoryBeat): number;
}

export function storyLegs({ clockMs, slideMs, closeUpMs, strikeMs, holdBefore }: LegTimes): StoryLeg[] {
  return STORY.flatMap((step, beat) => {
    const legs: StoryLeg[] = beat > 0 ? [{ beat, leg: 'hold', ms: holdBefore(step) }] : [];
    if (step.beat === 'tick') return [...legs, { beat, leg: 'tick', ms: strikeMs }];
    return [
      ...legs,
      { beat, leg: 'sunset', ms: clockMs },
      { beat, leg: 'midnight', ms: MIDNIGHT_HOLD_MS },
      { beat, leg: 'slide', ms: slideMs },
      { beat, leg: 'closeUp', ms: closeUpMs + SETTLED_HOLD_MS },
      { beat, leg: 'sunrise', ms: clockMs },
    ];
  });
}
