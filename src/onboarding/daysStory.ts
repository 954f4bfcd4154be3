import {
  columnOf,
  initialWeek,
  landedMarks,
  passDay,
  pileLeaving,
  SORTED_HOLD_MS,
  STORY,
  type StoryBeat,
  type StoryWeek,
  sortPile,
  storyLegs,
  tick,
} from './daysDemoModel';
import { createHoldTimer } from './holdTimer';
import { STORY_BEAT_MS, STORY_REPLAY_AFTER_MS, STORY_REWIND_AFTER_MS, TICK_TAIL_MS } from './storyMotion';
import type { StoryLeg } from './storyPill';

export interface FlyingRow {
  id: string;
  titleKey: string;
  /** The task's row in the pile, counted from the top. */
  slot: number;
  column: number;
  /** The task's place in the order in which the rows leave the pile. */
  order: number;
}

export interface DaysShown {
  week: StoryWeek;
  /** The week whose dots the strip of days draws, and the tasks that have just landed on their days. */
  marks: { week: StoryWeek; animate: boolean; landed: string[] };
  /** The column of the day page that is shown; null for today's. */
  selected: number | null;
  inboxHeader: boolean;
  sorting: { run: number; rows: FlyingRow[] } | null;
  /** The tasks that are being carried to the next day, and its column. */
  carried: { column: number; ids: string[] } | null;
  generation: number;
  phase: 'waiting' | 'playing';
}

export interface DaysTimes {
  reduceMotion: boolean;
  sortMs: number;
  punchlineMs: number;
  strikeMs: number;
  /** How long the change to the next day takes. */
  motionMs: number;
  fadeMs: number;
}

/**
 * The animations that the story starts. `arrived` is called only if the animation runs to its end, not if it is
 * cancelled.
 */
export interface DaysStage {
  times(): DaysTimes;
  show(changes: Partial<DaysShown>): void;
  /** Moves the day pages, the disc behind the chosen day and the mark of today to this column. */
  slideTo(column: number, arrived: () => void): void;
  holdCarried(isHeld: boolean): void;
  lift(isUp: boolean): void;
  turnHeading(arrived: () => void): void;
  showDisc(): void;
  fadeContent(to: 0 | 1, arrived: () => void): void;
  /** Resets the heading and the disc behind the chosen day. */
  clearHeading(): void;
  /** Resets everything that moves. `column` is that of today. */
  clear(column: number): void;
  announceDay(week: StoryWeek): void;
  fillPill(legs: readonly StoryLeg[], beat: number, leg: string): void;
  rewindPill(ms: number): void;
}

function holdBefore({ beat }: StoryBeat, previous: StoryBeat): number {
  if (beat !== 'tick' && previous.beat === 'tick') return 2 * STORY_BEAT_MS + TICK_TAIL_MS;
  return 3 * STORY_BEAT_MS;
}

const markedAs = (week: StoryWeek, landed: string[] = [], animate = true) => ({ week, animate, landed });

export function firstDaysFrame(weekday: number, firstDayOfWeek: number): DaysShown {
  const week = initialWeek(weekday, firstDayOfWeek);
  return {
    week,
    marks: markedAs(week, [], false),
    selected: null,
    inboxHeader: true,
    sorting: null,
    carried: null,
    generation: 0,
    phase: 'waiting',
  };
}

type Awaited =
  | { run: number; beat: 'sort'; index: number; left: string[]; landed: string[] }
  | { run: number; beat: 'tick'; index: number; id: string }
  | { run: number; beat: 'pass'; index: number; carries: boolean }
  | { run: number; beat: 'rewind' };

/** Plays the story in a loop. A report from an animation that the story no longer waits for changes nothing. */
export function createDaysStory(stage: DaysStage, first: DaysShown) {
  const hold = createHoldTimer();
  const home = columnOf(first.week, 0);
  let week = first.week;
  let phase = first.phase;
  let run = 0;
  let generation = 0;
  let replays = 0;
  let awaited: Awaited | null = null;
  /** Animations that wait for the next render: the slide to this column, and the fade-in before the story's replay. */
  let pendingSlide: number | null = null;
  let pendingFadeIn = false;

  const fill = (beat: number, leg: string) => stage.fillPill(storyLegs({ ...stage.times(), holdBefore }), beat, leg);
  const awaits = <B extends Awaited['beat']>(beat: B, ofRun: number) =>
    awaited?.beat === beat && awaited.run === ofRun ? (awaited as Extract<Awaited, { beat: B }>) : null;
  const announce = () => {
    if (phase === 'playing' && replays === 0) stage.announceDay(week);
  };

  function play(index: number): void {
    const step = STORY[index];
    fill(index, step.beat);
    if (step.beat === 'sort') sort(index);
    else if (step.beat === 'tick') tickOff(index, step.id);
    else pass(index);
  }

  function sort(index: number): void {
    const rows = pileLeaving(week).map(({ id, titleKey, slot, day }, order) => ({
      id,
      titleKey,
      slot,
      column: columnOf(week, day),
      order,
    }));
    week = sortPile(week);
    awaited = { run, beat: 'sort', index, left: rows.map(({ id }) => id), landed: [] };
    const marked = stage.times().reduceMotion ? week : landedMarks(week, []);
    stage.show({ week, marks: markedAs(marked), sorting: rows.length ? { run, rows } : null });
    if (!rows.length) sorted(run);
  }

  function land(id: string): void {
    if (awaited?.beat !== 'sort' || awaited.landed.includes(id)) return;
    awaited.landed.push(id);
    stage.show({ marks: markedAs(landedMarks(week, awaited.landed), [...awaited.landed]) });
  }

  function onHandoff(ofRun: number, id: string): void {
    if (!stage.times().reduceMotion && awaits('sort', ofRun)?.left.includes(id)) land(id);
  }

  function onSortArrive(ofRun: number, id: string): void {
    const sorting = awaits('sort', ofRun);
    if (!sorting?.left.includes(id)) return;
    sorting.left = sorting.left.filter((other) => other !== id);
    if (!stage.times().reduceMotion) land(id);
    if (sorting.left.length) return;
    stage.show({ sorting: null });
    sorted(ofRun);
  }

  function sorted(ofRun: number): void {
    const sorting = awaits('sort', ofRun);
    if (!sorting) return;
    fill(sorting.index, 'sorted');
    hold.wait(SORTED_HOLD_MS, () => {
      if (!awaits('sort', ofRun)) return;
      fill(sorting.index, 'punchline');
      stage.show({
        inboxHeader: false,
        selected: columnOf(week, week.today),
        marks: markedAs(week, [...sorting.landed]),
      });
      stage.turnHeading(() => onPunchlined(ofRun));
      stage.showDisc();
    });
  }

  function onPunchlined(ofRun: number): void {
    const sorting = awaits('sort', ofRun);
    if (!sorting) return;
    awaited = null;
    announce();
    landed(sorting.index);
  }

  function tickOff(index: number, id: string): void {
    const ticked = tick(week, id);
    if (ticked === week) {
      landed(index);
      return;
    }
    awaited = { run, beat: 'tick', index, id };
    week = ticked;
    stage.show({ week, marks: markedAs(week) });
  }

  function onTicked(id: string): void {
    if (awaited?.beat !== 'tick' || awaited.id !== id) return;
    const { index } = awaited;
    awaited = null;
    landed(index);
  }

  function pass(index: number): void {
    const { state, carried } = passDay(week);
    const column = columnOf(state, state.today);
    const carries = carried.length > 0;
    awaited = { run, beat: 'pass', index, carries };
    stage.holdCarried(carries);
    if (carries) stage.lift(true);
    pendingSlide = column;
    week = state;
    stage.show({ week, carried: carries ? { column, ids: carried } : null, selected: column });
  }

  /** Runs after each render of a changed `week`. If a new day has begun, its page has its rows by now and slides in. */
  function onWeekDrawn(): void {
    if (pendingSlide === null) return;
    const column = pendingSlide;
    const ofRun = run;
    pendingSlide = null;
    stage.slideTo(column, () => onPassLanded(ofRun));
  }

  function onPassLanded(ofRun: number): void {
    const passing = awaits('pass', ofRun);
    if (!passing) return;
    awaited = null;
    stage.holdCarried(false);
    if (passing.carries) stage.lift(false);
    stage.show({ marks: markedAs(week) });
    announce();
    landed(passing.index);
  }

  function landed(index: number): void {
    if (phase !== 'playing') return;
    const next = STORY[index + 1];
    if (next) {
      fill(index + 1, 'hold');
      hold.wait(holdBefore(next, STORY[index]), () => play(index + 1));
    } else hold.wait(STORY_REWIND_AFTER_MS, rewindStory);
  }

  function rewindStory(): void {
    const { motionMs, fadeMs } = stage.times();
    const ofRun = run;
    awaited = { run, beat: 'rewind' };
    const rewindMs = motionMs + 2 * fadeMs;
    stage.rewindPill(rewindMs);
    stage.holdCarried(false);
    stage.show({ carried: null, selected: home });
    stage.slideTo(home, () => onRewoundDays(ofRun));
  }

  function onRewoundDays(ofRun: number): void {
    if (!awaits('rewind', ofRun)) return;
    stage.rewindPill(2 * stage.times().fadeMs);
    stage.fadeContent(0, () => onFadedOut(ofRun));
  }

  function onFadedOut(ofRun: number): void {
    if (!awaits('rewind', ofRun)) return;
    pendingFadeIn = true;
    week = first.week;
    generation += 1;
    stage.clearHeading();
    stage.show({ week, marks: markedAs(week, [], false), selected: null, inboxHeader: true, generation });
  }

  /** Runs after the demo has been rendered from scratch. */
  function onPileDrawn(): void {
    if (!pendingFadeIn) return;
    const ofRun = run;
    pendingFadeIn = false;
    if (!awaits('rewind', ofRun)) return;
    stage.rewindPill(stage.times().fadeMs);
    stage.fadeContent(1, () => onRewound(ofRun));
  }

  function onRewound(ofRun: number): void {
    if (!awaits('rewind', ofRun)) return;
    awaited = null;
    replays += 1;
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
    pendingSlide = null;
    pendingFadeIn = false;
    week = first.week;
    generation += 1;
    replays = 0;
    phase = 'waiting';
    stage.clear(home);
    stage.show({ ...first, generation });
  }

  return {
    begin,
    reset,
    onWeekDrawn,
    onPileDrawn,
    onHandoff,
    onSortArrive,
    onTicked,
    stop: hold.clear,
  };
}
