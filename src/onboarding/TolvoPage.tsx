import { useEffect, useState } from 'react';
import {
  cancelAnimation,
  makeMutable,
  type SharedValue,
  useSharedValue,
  withSpring,
  withTiming,
} from 'react-native-reanimated';
import { scheduleOnRN } from 'react-native-worklets';
import { SHORT_FADE, SPRING_SETTLE, STORY_CLOCK, springArrivalMs } from '../ui/motion';
import { useReduceMotion } from '../ui/useReduceMotion';
import { DaySky, useNightStatusBar } from './DaySky';
import { WEATHER_DAYS } from './daySkyModel';
import { OnboardingCard, type OnboardingCardProps } from './OnboardingCard';
import { closeUpMs, STORY_SPRING, STRIKE_TIMING } from './storyMotion';
import { fillPill, rewindPill } from './storyPill';
import { TolvoDemo } from './TolvoDemo';
import { createTolvoStory, firstTolvoFrame, type TolvoShown, type TolvoStage, type TolvoTimes } from './tolvoStory';
import { useStoryCue } from './useStoryCue';

const ALWAYS_SHOWN = makeMutable(1);

function timesFor(reduceMotion: boolean): TolvoTimes {
  return {
    clockMs: reduceMotion ? SHORT_FADE.duration : STORY_CLOCK.duration,
    slideMs: reduceMotion ? SHORT_FADE.duration : springArrivalMs(STORY_SPRING),
    closeUpMs: closeUpMs(reduceMotion),
    strikeMs: STRIKE_TIMING.duration,
  };
}

export interface StoryPageProps extends OnboardingCardProps {
  /** How much of the page is on the screen, 0 to 1. */
  shown?: SharedValue<number>;
  /** The story's progress, 0 to 1. */
  progress?: SharedValue<number>;
}

/** The first page shows, with three tasks under a changing sky, that whatever is left undone moves to the next day. */
export function TolvoPage({ shown = ALWAYS_SHOWN, progress: given, ...card }: StoryPageProps) {
  const reduceMotion = useReduceMotion();
  const [weekday] = useState(() => new Date().getDay());
  const [{ demo, outgoing, rewind, generation, replays, phase }, setShown] = useState<TolvoShown>(() =>
    firstTolvoFrame(weekday),
  );
  const [horizon, setHorizon] = useState<number>();
  const ownProgress = useSharedValue(0);
  const progress = given ?? ownProgress;
  const dayClock = useSharedValue(0);
  const weatherDay = useSharedValue(0);
  const liftSV = useSharedValue(0);

  const [{ story, setReduced }] = useState(() => {
    // A change of the system's reduced-motion setting applies from the next animation on; the story is not restarted.
    let isReduced = reduceMotion;
    const stage: TolvoStage = {
      times: () => timesFor(isReduced),
      show: (changes) => setShown((current) => ({ ...current, ...changes })),
      moveClock(to, arrived) {
        dayClock.set(
          withTiming(to, isReduced ? SHORT_FADE : STORY_CLOCK, (finished) => {
            if (finished) scheduleOnRN(arrived);
          }),
        );
      },
      resetClock() {
        cancelAnimation(dayClock);
        dayClock.set(0);
      },
      setWeather: (day) => weatherDay.set(day),
      clearWeather: () =>
        weatherDay.set(isReduced ? withTiming(WEATHER_DAYS, SHORT_FADE) : withSpring(WEATHER_DAYS, STORY_SPRING)),
      lift(isUp) {
        if (!isReduced || !isUp) liftSV.set(isReduced ? 0 : withSpring(isUp ? 1 : 0, SPRING_SETTLE));
      },
      dropLift: () => liftSV.set(0),
      fillPill: (legs, beat, leg) => fillPill(progress, legs, beat, leg),
      rewindPill: (ms) => rewindPill(progress, ms),
      emptyPill() {
        cancelAnimation(progress);
        progress.set(0);
      },
    };
    const setReduced = (on: boolean) => {
      isReduced = on;
    };
    return { story: createTolvoStory(stage, weekday), setReduced };
  });
  useEffect(() => setReduced(reduceMotion), [reduceMotion, setReduced]);
  useEffect(() => story.stop, [story]);
  useStoryCue({ shown, isWaiting: phase === 'waiting', begin: story.begin, reset: story.reset });
  useNightStatusBar(dayClock, shown, reduceMotion);

  return (
    <OnboardingCard
      {...card}
      backdrop={<DaySky dayClock={dayClock} weatherDay={weatherDay} horizon={horizon} />}
      illustration={
        <TolvoDemo
          demo={demo}
          outgoing={outgoing}
          rewind={rewind}
          generation={generation}
          announces={replays === 0}
          liftSV={liftSV}
          onTicked={story.onTicked}
          onTolvoLanded={story.onTolvoLanded}
          onRewound={story.onRewound}
          onHorizon={setHorizon}
        />
      }
    />
  );
}
