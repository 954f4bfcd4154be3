import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { pileLeaving } from './daysDemoModel';
import { createDaysStory, type DaysShown, type DaysStage, firstDaysFrame } from './daysStory';
import { legsLeftMs } from './storyPill';
import { createTolvoStory, firstTolvoFrame, type TolvoShown, type TolvoStage } from './tolvoStory';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

const CLOCK_MS = 1600;
const SLIDE_MS = 900;
const STRIKE_MS = 400;

/** Stands in for the first page: each animation ends after its time and reports that, as the real views do. */
function tolvoPage() {
  let shown: TolvoShown = firstTolvoFrame(6);
  const pill = { at: 0, left: 0 };
  const clock = { at: 0, run: 0 };
  const log: string[] = [];
  const after = (ms: number, then: () => void) => void setTimeout(then, ms);
  const noop = () => {};
  const stage: TolvoStage = {
    times: () => ({ clockMs: CLOCK_MS, slideMs: SLIDE_MS, closeUpMs: 200, strikeMs: STRIKE_MS }),
    show(changes) {
      const before = shown;
      shown = { ...shown, ...changes };
      const { outgoing, rewind, demo } = changes;
      if (outgoing) after(SLIDE_MS, () => story.onTolvoLanded(outgoing.run));
      if (rewind) after(SLIDE_MS, () => story.onRewound(rewind.run));
      for (const { id, done } of demo && changes.generation === undefined ? demo.tasks : [])
        if (done && !before.demo.tasks.find((task) => task.id === id)?.done) after(STRIKE_MS, () => story.onTicked(id));
      if (demo) log.push(`${demo.day}: ${demo.tasks.map((task) => task.id + (task.done ? ' x' : '')).join(', ')}`);
    },
    moveClock(to, arrived) {
      const run = ++clock.run;
      after(CLOCK_MS, () => {
        if (run !== clock.run) return;
        clock.at = to;
        arrived();
      });
    },
    resetClock() {
      clock.run += 1;
      clock.at = 0;
    },
    setWeather: noop,
    clearWeather: noop,
    lift: noop,
    dropLift: noop,
    fillPill: (legs, beat, leg) => {
      pill.left = legsLeftMs(legs, beat, leg);
    },
    rewindPill: noop,
    emptyPill: noop,
  };
  const story = createTolvoStory(stage, 6);
  return { story, log, pill, clock, shown: () => shown };
}

const FIRST_DAY = '6: coffee x, plants, grandma';

test('each night the finished rows leave with their day, and the story begins again', () => {
  const { story, log, shown } = tolvoPage();
  story.begin();
  vi.advanceTimersByTime(40_000);
  const loop = ['0: plants, grandma', '0: plants x, grandma', '1: grandma', FIRST_DAY];
  expect(log.slice(0, 8)).toEqual([...loop, ...loop]);
  expect(shown().replays).toBeGreaterThan(0);
});

test('the dot is aimed at the time that is really left', () => {
  const { story, pill, shown } = tolvoPage();
  story.begin();
  const total = pill.left;
  let elapsed = 0;
  while (shown().demo.day !== 1) {
    vi.advanceTimersByTime(50);
    elapsed += 50;
  }
  // The last day begins to slide in now.
  expect(elapsed + pill.left).toBeGreaterThan(total - 100);
  expect(elapsed + pill.left).toBeLessThan(total + 100);
});

test('a story that was taken back at any moment leaves nothing behind', () => {
  for (let ms = 0; ms < 20_000; ms += 700) {
    const { story, log, clock, shown } = tolvoPage();
    story.begin();
    vi.advanceTimersByTime(ms);
    story.reset();
    const drawn = log.length;
    vi.advanceTimersByTime(20_000);
    expect(log).toHaveLength(drawn);
    expect(log.at(-1)).toBe(FIRST_DAY);
    expect(shown()).toMatchObject({ phase: 'waiting', outgoing: null, rewind: null, replays: 0 });
    expect(clock.at).toBe(0);

    story.begin();
    vi.advanceTimersByTime(12_000);
    expect(log.slice(drawn)).toEqual(['0: plants, grandma', '0: plants x, grandma', '1: grandma']);
  }
});

function daysPage({ reduceMotion = false } = {}) {
  const first = firstDaysFrame(3, 1);
  let shown: DaysShown = first;
  const log: string[] = [];
  let epoch = 0;
  const after = (ms: number, then: () => void) => {
    const of = epoch;
    setTimeout(() => of === epoch && then(), ms);
  };
  const noop = () => {};
  const stage: DaysStage = {
    times: () => ({
      reduceMotion,
      sortMs: 1100,
      punchlineMs: 250,
      strikeMs: STRIKE_MS,
      motionMs: SLIDE_MS,
      fadeMs: 150,
    }),
    show(changes) {
      const before = shown;
      shown = { ...shown, ...changes };
      for (const { id, order } of changes.sorting?.rows ?? []) {
        const { run } = changes.sorting!;
        after(order * 120 + 600, () => story.onHandoff(run, id));
        after(order * 120 + 900, () => story.onSortArrive(run, id));
      }
      for (const { id, done } of changes.week?.tasks ?? [])
        if (done && !before.week.tasks.find((task) => task.id === id)?.done) after(STRIKE_MS, () => story.onTicked(id));
      if (shown.marks !== before.marks)
        log.push(`dots of ${shown.marks.week.phase === 'pile' ? 0 : shown.marks.week.tasks.length}`);
      if (changes.week && changes.week !== before.week) after(0, () => story.onWeekDrawn());
      if (changes.generation) after(0, () => story.onPileDrawn());
    },
    slideTo(column, arrived) {
      log.push(`to ${column}`);
      after(SLIDE_MS, arrived);
    },
    holdCarried: noop,
    lift: noop,
    turnHeading: (arrived) => after(250, arrived),
    showDisc: noop,
    fadeContent: (_to, arrived) => after(150, arrived),
    clearHeading: noop,
    clear: () => {
      epoch += 1;
    },
    announceDay: ({ today }) => log.push(`day ${today}`),
    fillPill: noop,
    rewindPill: noop,
  };
  const story = createDaysStory(stage, first);
  return { story, log, first, shown: () => shown };
}

test('tasks reach their days one by one, then the days pass, and only the first time is told aloud', () => {
  const { story, log, shown } = daysPage();
  story.begin();
  vi.advanceTimersByTime(9_500);
  expect(log).toEqual([
    ...['dots of 0', 'dots of 1', 'dots of 2', 'dots of 3', 'dots of 4', 'day 0'],
    ...['dots of 4', 'to 3', 'dots of 4', 'day 1', 'to 4', 'dots of 4', 'day 2'],
  ]);
  expect(shown()).toMatchObject({ selected: 4, carried: { column: 4, ids: ['gift'] }, inboxHeader: false });

  vi.advanceTimersByTime(15_000);
  expect(log.slice(13, 16)).toEqual(['to 2', 'dots of 0', 'dots of 0']);
  expect(log.slice(13)).not.toContain('day 0');
});

test('with less motion all dots come at once', () => {
  const { story, log } = daysPage({ reduceMotion: true });
  story.begin();
  expect(log).toEqual(['dots of 4']);
});

test('a week that was taken back at any moment begins anew', () => {
  for (let ms = 0; ms < 20_000; ms += 900) {
    const { story, first, shown } = daysPage();
    story.begin();
    vi.advanceTimersByTime(ms);
    story.reset();
    vi.advanceTimersByTime(20_000);
    expect(shown()).toEqual({ ...first, generation: expect.any(Number) });
    story.begin();
    vi.advanceTimersByTime(9_500);
    expect(shown()).toMatchObject({ selected: 4, carried: { column: 4 } });
  }
  expect(pileLeaving(firstDaysFrame(3, 1).week)).toHaveLength(3);
});
