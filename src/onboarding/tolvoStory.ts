import { createHoldTimer } from './holdTimer';
import { STORY_BEAT_MS, STORY_REPLAY_AFTER_MS, STORY_REWIND_AFTER_MS, TICK_TAIL_MS } from './storyMotion';
import type { StoryLeg } from './storyPill';
import {
  type DemoState,
  initialDemo,
  MIDNIGHT_HOLD_MS,
  type PlacedTask,
  passNight,
  placed,
  SETTLED_HOLD_MS,
  STORY,
  type StoryBeat,
  storyLegs,
  tickTask,
} from './tolvoDemoModel';

/** A day that slides away, together with the rows that go with it. */
export interface LeavingDay {
  run: number;
  day: number;
  rows: PlacedTask[];
}

export interface TolvoShown {
  demo: DemoState;
  /** The day that has just ended. While it slides away, the rows that stay do not move. */
  outgoing: (LeavingDay & { night: number }) | null;
  /** The story's last day, which slides away while the first one comes back. */
  rewind: LeavingDay | null;
  /** Incremented to render everything from scratch. */
  generation: number;
  replays: number;
  phase: 'waiting' | 'playing';
}

export interface TolvoTimes {
  clockMs: number;
  slideMs: number;
  closeUpMs: number;
  strikeMs: number;
}

/**
 * The animations that the story starts. `arrived` is called only if the animation runs to its end, not if it is
 * cancelled.
 */
export interface TolvoStage {
  times(): TolvoTimes;
  show(changes: Partial<TolvoShown>): void;
  moveClock(to: number, arrived: () => void): void;
  /** Sets the day clock back to the first noon. Nobody sees that, since every noon looks the same. */
  resetClock(): void;
  setWeather(day: number): void;
  clearWeather(): void;
  lift(isUp: boolean): void;
  dropLift(): void;
  fillPill(legs: readonly StoryLeg[], beat: number, leg: string): void;
  rewindPill(ms: number): void;
  emptyPill(): void;
}

const holdBefore = ({ beat }: StoryBeat): number =>
  beat === 'tick' ? 3 * STORY_BEAT_MS : 2 * STORY_BEAT_MS + TICK_TAIL_MS;

export const firstTolvoFrame = (weekday: number): TolvoShown => ({
  demo: initialDemo(weekday),
  outgoing: null,
  rewind: null,
  generation: 0,
  replays: 0,
  phase: 'waiting',
});

type Awaited =
  | { run: number; beat: 'night'; index: number }
  | { run: number; beat: 'tick'; index: number; id: string }
  | { run: number; beat: 'rewind' };

/**
 * Plays the story in a loop. Each report that an animation has ended is checked against `awaited`, so that a late
 * report from before a reset changes nothing.
 */
export function createTolvoStory(stage: TolvoStage, weekday: number) {
  const hold = createHoldTimer();
  const first = initialDemo(weekday);
  let demo = first;
  let phase: TolvoShown['phase'] = 'waiting';
  let run = 0;
  let generation = 0;
  let replays = 0;
  let awaited: Awaited | null = null;

  const fill = (beat: number, leg: string) => stage.fillPill(storyLegs({ ...stage.times(), holdBefore }), beat, leg);
  const nightOf = (ofRun: number) => (awaited?.beat === 'night' && awaited.run === ofRun ? awaited : null);

  function play(index: number): void {
    const step = STORY[index];
    if (step.beat === 'night') {
      awaited = { run, beat: 'night', index };
      fill(index, 'sunset');
      const ofRun = run;
      stage.moveClock(demo.night + 0.5, () => onMidnight(ofRun));
      return;
    }
    const ticked = tickTask(demo, step.id);
    if (ticked === demo) {
      landed(index);
      return;
    }

    awaited = { run, beat: 'tick', index, id: step.id };
    demo = ticked;
    stage.show({ demo });
    fill(index, 'tick');
  }

  function onMidnight(ofRun: number): void {
    const night = nightOf(ofRun);
    if (!night) return;
    fill(night.index, 'midnight');
    hold.wait(MIDNIGHT_HOLD_MS, () => {
      if (!nightOf(ofRun)) return;
      fill(night.index, 'slide');
      const { day } = demo;
      const { state, leaving } = passNight(demo);
      demo = state;
      stage.show({ demo, outgoing: { run: ofRun, night: demo.night, day, rows: leaving } });
      // The change of weather cannot be seen now, since the sky is dark.
      stage.setWeather(demo.night);
      stage.lift(true);
    });
  }

  function onTolvoLanded(ofRun: number): void {
    const night = nightOf(ofRun);
    if (!night) return;
    stage.show({ outgoing: null });
    stage.lift(false);
    fill(night.index, 'closeUp');
    hold.wait(stage.times().closeUpMs + SETTLED_HOLD_MS, () => {
      if (!nightOf(ofRun)) return;
      fill(night.index, 'sunrise');
      stage.moveClock(demo.night, () => onSunrise(ofRun));
    });
  }

  function onSunrise(ofRun: number): void {
    const night = nightOf(ofRun);
    if (!night) return;
    awaited = null;
    landed(night.index);
  }

  function onTicked(id: string): void {
    if (awaited?.beat !== 'tick' || awaited.id !== id) return;
    const { index } = awaited;
    awaited = null;
    landed(index);
  }

  function landed(index: number): void {
    if (phase !== 'playing') return;
    const next = STORY[index + 1];
    if (next) {
      fill(index + 1, 'hold');
      hold.wait(holdBefore(next), () => play(index + 1));
    } else hold.wait(STORY_REWIND_AFTER_MS, rewindStory);
  }

  function rewindStory(): void {
    awaited = { run, beat: 'rewind' };
    stage.rewindPill(stage.times().slideMs);
    const rewind = { run, day: demo.day, rows: placed(demo.tasks) };
    demo = first;
    generation += 1;
    stage.show({ demo, rewind, generation });
    stage.resetClock();
    stage.clearWeather();
  }

  function onRewound(ofRun: number): void {
    if (awaited?.beat !== 'rewind' || awaited.run !== ofRun) return;
    awaited = null;
    replays += 1;
    stage.show({ rewind: null, replays });
    hold.wait(STORY_REPLAY_AFTER_MS, () => play(0));
  }

  function begin(): void {
    if (phase !== 'waiting') return;
    phase = 'playing';
    stage.show({ phase });
    play(0);
  }

  function reset(): void {
    if (phase === 'waiting') return;
    hold.clear();
    run += 1;
    awaited = null;
    demo = first;
    generation += 1;
    replays = 0;
    phase = 'waiting';
    stage.resetClock();
    stage.setWeather(0);
    stage.dropLift();
    stage.emptyPill();
    stage.show({ demo, outgoing: null, rewind: null, generation, replays, phase });
  }

  return { begin, reset, onTicked, onTolvoLanded, onRewound, stop: hold.clear };
}
