import { useEffect, useLayoutEffect, useState } from 'react';
import { cancelAnimation, makeMutable, useSharedValue, withSpring, withTiming } from 'react-native-reanimated';
import { scheduleOnRN } from 'react-native-worklets';
import { getWeekdayName } from '../lib/dates';
import { device } from '../platform/device';
import { SHORT_FADE, SPRING_SETTLE, SPRING_SNAPPY, springArrivalMs } from '../ui/motion';
import { useReduceMotion } from '../ui/useReduceMotion';
import { DaysDemo, type DaysMotion, SORT_STAGGER_MS } from './DaysDemo';
import { columnOf, pileLeaving, type StoryWeek, WEEK_DAYS } from './daysDemoModel';
import { createDaysStory, type DaysShown, type DaysStage, type DaysTimes, firstDaysFrame } from './daysStory';
import { OnboardingCard } from './OnboardingCard';
import { STORY_CROSSFADE, STORY_SPRING, STRIKE_TIMING } from './storyMotion';
import { fillPill, rewindPill } from './storyPill';
import type { StoryPageProps } from './TolvoPage';
import { useStoryCue } from './useStoryCue';

const ALWAYS_SHOWN = makeMutable(1);

function timesFor(reduceMotion: boolean, week: StoryWeek): DaysTimes {
  const arrivalMs = springArrivalMs(STORY_SPRING);
  const flights = pileLeaving(week).length;
  const sortMs = flights ? (flights - 1) * SORT_STAGGER_MS + arrivalMs : 0;
  return {
    reduceMotion,
    sortMs: reduceMotion ? SHORT_FADE.duration : sortMs,
    punchlineMs: STORY_CROSSFADE.duration,
    strikeMs: STRIKE_TIMING.duration,
    motionMs: reduceMotion ? SHORT_FADE.duration : arrivalMs,
    fadeMs: SHORT_FADE.duration,
  };
}

interface DaysPageProps extends StoryPageProps {
  firstDayOfWeek: number;
}

/** The second onboarding page. Its animation sorts a pile of tasks into a week, each task onto its own day. */
export function DaysPage({ firstDayOfWeek: given, shown = ALWAYS_SHOWN, progress: pill, ...card }: DaysPageProps) {
  const reduceMotion = useReduceMotion();
  const [firstDayOfWeek] = useState(given);
  const [today] = useState(() => new Date());
  const [first] = useState(() => firstDaysFrame(today.getDay(), firstDayOfWeek));
  const [{ phase, ...demo }, setShown] = useState<DaysShown>(first);
  const home = columnOf(first.week, 0);

  const ownProgress = useSharedValue(0);
  const progress = pill ?? ownProgress;
  const positionSV = useSharedValue(home);
  const todaySV = useSharedValue(home);
  const tolvoSV = useSharedValue(0);
  const liftSV = useSharedValue(0);
  const headerSV = useSharedValue(0);
  const discSV = useSharedValue(0);
  const contentSV = useSharedValue(1);
  const [motion] = useState<DaysMotion>({ positionSV, todaySV, tolvoSV, liftSV, headerSV, discSV, contentSV });

  const [{ story, setReduced }] = useState(() => {
    let isReduced = reduceMotion;
    const whenDone = (arrived: () => void) => (finished?: boolean) => {
      'worklet';
      if (finished) scheduleOnRN(arrived);
    };
    const stage: DaysStage = {
      times: () => timesFor(isReduced, first.week),
      show: (changes) => setShown((current) => ({ ...current, ...changes })),
      slideTo(column, arrived) {
        positionSV.set(isReduced ? column : withSpring(column, STORY_SPRING));
        todaySV.set(
          isReduced
            ? withTiming(column, SHORT_FADE, whenDone(arrived))
            : withSpring(column, STORY_SPRING, whenDone(arrived)),
        );
      },
      holdCarried: (isHeld) => tolvoSV.set(isHeld ? 1 : 0),
      lift(isUp) {
        if (!isReduced || !isUp) liftSV.set(isReduced ? 0 : withSpring(isUp ? 1 : 0, SPRING_SETTLE));
      },
      turnHeading: (arrived) => headerSV.set(withTiming(1, STORY_CROSSFADE, whenDone(arrived))),
      showDisc: () => discSV.set(isReduced ? withTiming(1, STORY_CROSSFADE) : withSpring(1, SPRING_SNAPPY)),
      fadeContent: (to, arrived) => contentSV.set(withTiming(to, SHORT_FADE, whenDone(arrived))),
      clearHeading() {
        headerSV.set(0);
        discSV.set(0);
      },
      clear(column) {
        for (const value of [positionSV, todaySV]) value.set(column);
        for (const value of [tolvoSV, liftSV, headerSV, discSV]) value.set(0);
        contentSV.set(1);
        cancelAnimation(progress);
        progress.set(0);
      },
      announceDay: ({ today: day }) =>
        device().accessibility.announce(getWeekdayName((today.getDay() + day) % WEEK_DAYS)),
      fillPill: (legs, beat, leg) => fillPill(progress, legs, beat, leg),
      rewindPill: (ms) => rewindPill(progress, ms),
    };
    const setReduced = (on: boolean) => {
      isReduced = on;
    };
    return { story: createDaysStory(stage, first), setReduced };
  });
  useEffect(() => setReduced(reduceMotion), [reduceMotion, setReduced]);
  useEffect(() => story.stop, [story]);
  useStoryCue({ shown, isWaiting: phase === 'waiting', begin: story.begin, reset: story.reset });
  // biome-ignore lint/correctness/useExhaustiveDependencies: Runs after each drawing of another week.
  useLayoutEffect(() => story.onWeekDrawn(), [demo.week]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: Runs after each drawing from scratch.
  useLayoutEffect(() => story.onPileDrawn(), [demo.generation]);

  return (
    <OnboardingCard
      {...card}
      illustration={
        <DaysDemo
          {...demo}
          today={today}
          firstDayOfWeek={firstDayOfWeek}
          motion={motion}
          onHandoff={story.onHandoff}
          onSortArrive={story.onSortArrive}
          onTicked={story.onTicked}
        />
      }
    />
  );
}
