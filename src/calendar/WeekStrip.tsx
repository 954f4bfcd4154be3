import { memo, useEffect, useMemo } from 'react';
import { useTranslation } from 'react-i18next';
import { StyleSheet, View } from 'react-native';
import Animated, {
  ReduceMotion,
  type SharedValue,
  useAnimatedReaction,
  useAnimatedStyle,
  useDerivedValue,
  useSharedValue,
  withTiming,
} from 'react-native-reanimated';
import { useSelector } from 'react-redux';
import type { PageProps } from '../home/InfinitePager';
import { addDays, daysBetween, fromMarkingFormat, startOfWeek, toMarkingFormat } from '../lib/dates';
import { clamp } from '../lib/rubberBand';
import type { RootState } from '../store/state';
import { FollowingPart } from '../ui/FollowingPart';
import { keyGrid } from '../ui/keyGrid';
import { MOVING } from '../ui/moving';
import { CALENDAR_PADDING, DAY_SIZE, SCREEN_WIDTH, WEEK_ROW_HEIGHT, WEEK_VERTICAL_MARGIN } from '../ui/uiConstants';
import { selectionShownSV } from '../ui/uiSharedValues';
import { useReduceMotion } from '../ui/useReduceMotion';
import { useTheme } from '../ui/useTheme';
import { CalendarDay } from './CalendarDay';
import { useCalendarDays } from './calendarDays';
import { columnX, rowY } from './cellPlace';
import { type CircleTravel, circleX, weekTravel } from './circleTravel';
import { type MonthFade, monthFadeFrom, monthOfDay } from './monthFade';
import { CIRCLE, useCirclePop, useDaysNearCircle } from './pageCircle';
import { CALENDAR_CROSSFADE, selectionFill, selectionOpacity, selectionScale } from './selectionCircle';

const DAY_GRID = keyGrid(7);
const MONTH_FADE = { ...CALENDAR_CROSSFADE, reduceMotion: ReduceMotion.Never };

type WeekStripProps = Pick<PageProps, 'index' | 'infinitePagerRef' | 'secondSyncNode' | 'onCalendarPickDate'>;

/**
 * Outside the component: inside, the React Compiler would memoize `today`. After a change of time zone, that `Date`
 * would be another day.
 */
function weekOf(todayDate: string, index: number, firstDayOfWeek: number) {
  const today = fromMarkingFormat(todayDate);
  const first = addDays(startOfWeek(today, firstDayOfWeek), 7 * index);
  const daysToFirst = daysBetween(today, first);
  return {
    days: Array.from({ length: 7 }, (_, column) => toMarkingFormat(addDays(first, column))),
    travel: weekTravel(daysToFirst),
    daysToFirst,
  };
}

function useMonthFade(shownMonth: number): MonthFade {
  const fadeFrom = useSharedValue(shownMonth);
  const fadeTo = useSharedValue(shownMonth);
  const fadeProgress = useSharedValue(1);
  const fadeTarget = useSharedValue(shownMonth);
  useEffect(() => fadeTarget.set(shownMonth), [shownMonth, fadeTarget]);

  useAnimatedReaction(
    () => fadeTarget.get(),
    (target, previous) => {
      if (previous === null || target === previous) return;
      const next = monthFadeFrom(fadeFrom.get(), fadeTo.get(), fadeProgress.get(), target);
      if (!next) return;
      fadeFrom.set(next.from);
      fadeTo.set(next.to);
      fadeProgress.set(next.progress);
      fadeProgress.set(withTiming(1, MONTH_FADE));
    },
  );
  return useMemo(() => ({ from: fadeFrom, to: fadeTo, progress: fadeProgress }), [fadeFrom, fadeTo, fadeProgress]);
}

interface WeekCircleProps {
  travel: CircleTravel;
  syncNode?: SharedValue<number>;
  dotScale: SharedValue<number>;
}

function WeekCircle({ travel, syncNode, dotScale }: WeekCircleProps) {
  const still = useReduceMotion();
  // While the selected day is in another week, the circle waits just outside the page.
  const x = useDerivedValue(() => (syncNode ? clamp(circleX(syncNode.get(), travel), -DAY_SIZE, SCREEN_WIDTH) : 0));
  // The animated style must not mention `syncNode`: it would then be recomputed whenever the day pager moves.
  const follows = !!syncNode;
  const look = useAnimatedStyle(() => {
    const shown = selectionShownSV.get();
    return {
      backgroundColor: selectionFill.get(),
      opacity: follows ? selectionOpacity(shown) : 0,
      transform: [{ translateX: x.get() }, { scale: dotScale.get() * selectionScale(shown, still) }],
    };
  });
  return <Animated.View {...MOVING} style={[CIRCLE, styles.circle, look]} pointerEvents="none" />;
}

/** One week of the folded calendar. */
export const WeekStrip = memo(function WeekStrip(props: WeekStripProps) {
  return (
    <FollowingPart>
      <Week {...props} />
    </FollowingPart>
  );
});

function Week(props: WeekStripProps) {
  const { index, infinitePagerRef, secondSyncNode, onCalendarPickDate } = props;
  const { background } = useTheme().colors;
  const firstDayOfTheWeek = useSelector(({ settings }: RootState) => settings.firstDayOfTheWeek);
  const todayDate = useSelector(({ app }: RootState) => app.todayDate);
  const pageIndex = useSelector(({ nonPersistent }: RootState) => nonPersistent.currentPageIndex);
  const { language } = useTranslation().i18n;
  const { selectionEpoch, dotScale } = useCirclePop();
  const monthFade = useMonthFade(monthOfDay(todayDate) + pageIndex);

  const {
    days,
    travel: dotInterpolation,
    daysToFirst,
  } = useMemo(() => weekOf(todayDate, index, firstDayOfTheWeek), [todayDate, firstDayOfTheWeek, index]);
  const { dots, selectedDate } = useCalendarDays(days);
  const isNear = useDaysNearCircle(secondSyncNode, daysToFirst, daysToFirst + 6);

  return (
    <View style={[styles.strip, { backgroundColor: background }]}>
      <WeekCircle travel={dotInterpolation} syncNode={secondSyncNode} dotScale={dotScale} />
      <View {...DAY_GRID} style={styles.week}>
        {days.map((dayString, column) => (
          <CalendarDay
            key={dayString}
            dayString={dayString}
            todayDate={todayDate}
            language={language}
            infinitePagerRef={infinitePagerRef}
            secondSyncNode={secondSyncNode}
            selectionEpoch={selectionEpoch}
            onCalendarPickDate={onCalendarPickDate}
            travel={dotInterpolation}
            columnX={columnX(column)}
            monthFade={monthFade}
            dots={dots[column]}
            isSelectedDate={dayString === selectedDate}
            near={isNear(daysToFirst + column)}
          />
        ))}
      </View>
    </View>
  );
}

const styles = StyleSheet.create({
  strip: { height: WEEK_ROW_HEIGHT, width: SCREEN_WIDTH, paddingHorizontal: CALENDAR_PADDING, overflow: 'hidden' },
  circle: { top: rowY(0) },
  week: { flexDirection: 'row', justifyContent: 'space-around', marginVertical: WEEK_VERTICAL_MARGIN },
});
