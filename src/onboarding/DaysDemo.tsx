import { useLayoutEffect, useMemo } from 'react';
import { useTranslation } from 'react-i18next';
import { StyleSheet, View } from 'react-native';
import Animated, {
  type SharedValue,
  useAnimatedReaction,
  useAnimatedStyle,
  useSharedValue,
  withDelay,
  withSpring,
  withTiming,
} from 'react-native-reanimated';
import { scheduleOnRN } from 'react-native-worklets';
import { addDays } from '../lib/dates';
import { clamp01 } from '../lib/rubberBand';
import { SHORT_FADE } from '../ui/motion';
import { MOVING } from '../ui/moving';
import { DAY_SIZE, ROW_HEIGHT, WEEK_VERTICAL_MARGIN } from '../ui/uiConstants';
import { useReduceMotion } from '../ui/useReduceMotion';
import { useTheme } from '../ui/useTheme';
import { DayName, DemoHeading, HEADER_HEIGHT } from './DemoHeading';
import { DemoPanel } from './DemoPanel';
import { DemoRowFace, useDemoTick } from './DemoRowFace';
import {
  columnOf,
  DEMO_LIST_COLORS,
  dayAt,
  dayDots,
  demoDotColor,
  FLIGHT_HANDOFF,
  flightX,
  pageRows,
  STRIP_COLUMNS,
  sortFlight,
  tasksOn,
  WEEK_DAYS,
  type WeekTask,
  weekPageOf,
} from './daysDemoModel';
import type { DaysShown, FlyingRow } from './daysStory';
import { STRIP_HEIGHT, Strip } from './Strip';
import { STORY_SPRING, TOLVO_LIFT } from './storyMotion';

/** Delay between the starts of two rows that fly to their days. */
export const SORT_STAGGER_MS = 120;
/**
 * The panel has room for three rows. The pile at the start has four, so the panel's lower edge cuts off the last one.
 */
const PANEL_HEIGHT = HEADER_HEIGHT + STRIP_HEIGHT + 3 * ROW_HEIGHT + 24;
const ROWS_TOP = HEADER_HEIGHT + STRIP_HEIGHT;
/** The y of the dots under the day numbers, where the rows fly to. */
const DOTS_LINE = 72 + WEEK_VERTICAL_MARGIN + DAY_SIZE + 10 - 6;

export interface DaysMotion {
  /**
   * The column of the day shown; a fraction while the day changes. It places the day pages and the disc behind the
   * date.
   */
  positionSV: SharedValue<number>;
  todaySV: SharedValue<number>;
  /** 1 while the rows carried over to the next day stand still and the pages slide beneath them. */
  tolvoSV: SharedValue<number>;
  liftSV: SharedValue<number>;
  /** The heading of the first day's page: 0 shows "inbox", 1 the weekday. */
  headerSV: SharedValue<number>;
  discSV: SharedValue<number>;
  contentSV: SharedValue<number>;
}

interface InboxHeaderProps {
  weekday: number;
  isInbox: boolean;
  headerSV: SharedValue<number>;
}

function InboxHeader({ weekday, isInbox, headerSV }: InboxHeaderProps) {
  const { t } = useTranslation();
  const day = useAnimatedStyle(() => ({ opacity: clamp01(headerSV.get()) }));
  const inbox = useAnimatedStyle(() => ({ opacity: clamp01(1 - headerSV.get()) }));
  return (
    <>
      <Animated.View style={[StyleSheet.absoluteFill, day]}>
        <DayName weekday={weekday} hidden={isInbox} />
      </Animated.View>
      <Animated.View style={[StyleSheet.absoluteFill, inbox]}>
        <DemoHeading hidden={!isInbox}>{t('onboarding.daysDemo.inbox')}</DemoHeading>
      </Animated.View>
    </>
  );
}

interface DayRowProps extends Pick<DaysMotion, 'positionSV' | 'tolvoSV' | 'liftSV'> {
  task: WeekTask;
  slot: number;
  column: number;
  /** True for a row carried over from the day before. It stands still while its new page slides in beneath it. */
  isHeld: boolean;
  fadeSV: SharedValue<number>;
  widthSV: SharedValue<number>;
  onTicked: (id: string) => void;
}

function DayRow({ task, slot, column, isHeld, fadeSV, widthSV, onTicked, ...motion }: DayRowProps) {
  const { positionSV, tolvoSV, liftSV } = motion;
  const { t } = useTranslation();
  const reduceMotion = useReduceMotion();
  const { checkStyle, strikeStyle } = useDemoTick(task.done, () => onTicked(task.id));
  const place = useAnimatedStyle(() => {
    const fade = fadeSV.get();
    const top = { translateY: slot * ROW_HEIGHT };
    if (!isHeld) return { opacity: fade, transform: [{ translateX: 0 }, top, { scale: 1 }] };
    const held = tolvoSV.get();
    const back = reduceMotion ? 0 : held * (column - positionSV.get()) * widthSV.get();
    return {
      opacity: Math.max(fade, held),
      transform: [{ translateX: -back }, top, { scale: 1 + TOLVO_LIFT * liftSV.get() }],
    };
  });
  const title = t(task.titleKey as never) as string;
  return (
    <Animated.View
      role="img"
      aria-label={t(task.done ? 'onboarding.demo.doneA11y' : 'onboarding.demo.openA11y', { title })}
      style={[styles.row, place]}
    >
      <DemoRowFace title={title} done={task.done} checkStyle={checkStyle} strikeStyle={strikeStyle} sweepId={task.id} />
    </Animated.View>
  );
}

interface DayPageProps extends Pick<DaysMotion, 'positionSV' | 'tolvoSV' | 'liftSV' | 'headerSV'> {
  column: number;
  weekday: number;
  rows: WeekTask[];
  isShown: boolean;
  /** True for the page of the first day, whose heading starts as the inbox. */
  isHome: boolean;
  inboxHeader: boolean;
  heldIds: string[] | undefined;
  widthSV: SharedValue<number>;
  onTicked: (id: string) => void;
}

function DayPage(props: DayPageProps) {
  const { column, weekday, rows, isShown, isHome, inboxHeader, heldIds, widthSV, onTicked } = props;
  const { positionSV, tolvoSV, liftSV, headerSV } = props;
  const reduceMotion = useReduceMotion();
  const fadeSV = useSharedValue(reduceMotion && !isShown ? 0 : 1);
  useLayoutEffect(() => {
    fadeSV.set(reduceMotion ? withTiming(isShown ? 1 : 0, SHORT_FADE) : 1);
  }, [isShown, reduceMotion, fadeSV]);
  const place = useAnimatedStyle(() => {
    const away = reduceMotion ? 0 : column - positionSV.get();
    const width = widthSV.get();
    return { opacity: width > 0 || Math.abs(away) < 0.5 ? 1 : 0, transform: [{ translateX: away * width }] };
  });
  const heading = useAnimatedStyle(() => ({ opacity: fadeSV.get() }));
  return (
    <Animated.View {...MOVING} style={[StyleSheet.absoluteFill, styles.untouched, place]} aria-hidden={!isShown}>
      <Animated.View style={[styles.header, heading]}>
        {isHome ? (
          <InboxHeader weekday={weekday} isInbox={inboxHeader} headerSV={headerSV} />
        ) : (
          <DayName weekday={weekday} />
        )}
      </Animated.View>
      <View style={styles.rows}>
        {rows.map((task, slot) => (
          <DayRow
            key={task.id}
            task={task}
            slot={slot}
            column={column}
            isHeld={!!heldIds?.includes(task.id)}
            fadeSV={fadeSV}
            widthSV={widthSV}
            positionSV={positionSV}
            tolvoSV={tolvoSV}
            liftSV={liftSV}
            onTicked={onTicked}
          />
        ))}
      </View>
    </Animated.View>
  );
}

interface SortingRowProps {
  run: number;
  row: FlyingRow;
  widthSV: SharedValue<number>;
  onHandoff: (run: number, id: string) => void;
  onArrive: (run: number, id: string) => void;
}

/** A task's row that flies from the pile to the task's day in the strip of days. */
function SortingRow({ run, row, widthSV, onHandoff, onArrive }: SortingRowProps) {
  const { id, titleKey, slot, column, order } = row;
  const { t } = useTranslation();
  const reduceMotion = useReduceMotion();
  const way = useSharedValue(0);
  // biome-ignore lint/correctness/useExhaustiveDependencies: A flight starts once.
  useLayoutEffect(() => {
    const arrived = (finished?: boolean) => {
      'worklet';
      if (finished) scheduleOnRN(onArrive, run, id);
    };
    way.set(
      reduceMotion
        ? withTiming(1, SHORT_FADE, arrived)
        : withDelay(order * SORT_STAGGER_MS, withSpring(1, STORY_SPRING, arrived)),
    );
  }, []);
  useAnimatedReaction(
    () => way.get() >= FLIGHT_HANDOFF,
    (now, before) => {
      if (now && !before) scheduleOnRN(onHandoff, run, id);
    },
  );
  const top = ROWS_TOP + slot * ROW_HEIGHT;
  const flight = useAnimatedStyle(() => {
    const { travel, scale, opacity } = sortFlight(way.get(), reduceMotion);
    const width = widthSV.get();
    return {
      opacity,
      transform: [
        { translateX: travel * (flightX(column, width) - width / 2) },
        { translateY: travel * (DOTS_LINE - (top + ROW_HEIGHT / 2)) },
        { scale },
      ],
    };
  });
  return (
    <Animated.View {...MOVING} style={[styles.row, { top }, flight]}>
      <DemoRowFace title={t(titleKey as never)} done={false} />
    </Animated.View>
  );
}

interface DaysDemoProps extends Omit<DaysShown, 'phase'> {
  today: Date;
  firstDayOfWeek: number;
  motion: DaysMotion;
  onHandoff: (run: number, id: string) => void;
  onSortArrive: (run: number, id: string) => void;
  onTicked: (id: string) => void;
}

/** A small copy of the home screen: a heading, two weeks of days, and the rows of the day on show. */
export function DaysDemo(props: DaysDemoProps) {
  const { today, firstDayOfWeek, week, marks, selected, inboxHeader, sorting, carried, generation } = props;
  const { motion, onHandoff, onSortArrive, onTicked } = props;
  const { positionSV, todaySV, tolvoSV, liftSV, headerSV, discSV, contentSV } = motion;
  const { colors } = useTheme();
  const widthSV = useSharedValue(0);
  const home = columnOf(week, 0);
  const onShow = selected ?? columnOf(week, week.today);

  const columns = useMemo(
    () =>
      Array.from({ length: STRIP_COLUMNS }, (_, column) => {
        const day = dayAt(week, column);
        return {
          column,
          weekday: (firstDayOfWeek + column) % WEEK_DAYS,
          date: addDays(today, day).getDate(),
          rows: pageRows(week, day),
          count: tasksOn(week, day).length,
          dots: dayDots(marks.week, day),
          received: tasksOn(marks.week, day).some(({ id }) => marks.landed.includes(id)),
        };
      }),
    [week, marks, today, firstDayOfWeek],
  );
  const dotColors = useMemo(
    () => DEMO_LIST_COLORS.map((_, list) => demoDotColor(list, colors.bgRaised)),
    [colors.bgRaised],
  );
  const content = useAnimatedStyle(() => ({ opacity: clamp01(contentSV.get()) }));
  return (
    <DemoPanel height={PANEL_HEIGHT} band={0} onWidth={(width) => widthSV.set(width)}>
      <Animated.View key={generation} style={[StyleSheet.absoluteFill, content]}>
        <View style={styles.strip}>
          <Strip
            columns={columns}
            firstDayOfWeek={firstDayOfWeek}
            selected={selected}
            weekInView={weekPageOf(onShow)}
            dotColors={dotColors}
            dotsPop={marks.animate}
            positionSV={positionSV}
            todaySV={todaySV}
            discSV={discSV}
            widthSV={widthSV}
          />
        </View>
        {columns.map(({ column, weekday, rows }) => (
          <DayPage
            key={column}
            column={column}
            weekday={weekday}
            rows={rows}
            isShown={column === onShow}
            isHome={column === home}
            inboxHeader={inboxHeader}
            heldIds={carried?.column === column ? carried.ids : undefined}
            positionSV={positionSV}
            tolvoSV={tolvoSV}
            liftSV={liftSV}
            headerSV={headerSV}
            widthSV={widthSV}
            onTicked={onTicked}
          />
        ))}
        <View style={[StyleSheet.absoluteFill, styles.untouched]} aria-hidden>
          {sorting?.rows.map((row) => (
            <SortingRow
              key={`${sorting.run} ${row.id}`}
              run={sorting.run}
              row={row}
              widthSV={widthSV}
              onHandoff={onHandoff}
              onArrive={onSortArrive}
            />
          ))}
        </View>
      </Animated.View>
    </DemoPanel>
  );
}

const styles = StyleSheet.create({
  strip: { marginTop: HEADER_HEIGHT },
  header: { height: HEADER_HEIGHT },
  rows: { marginTop: STRIP_HEIGHT },
  row: { position: 'absolute', left: 0, right: 0, top: 0 },
  untouched: { pointerEvents: 'none' },
});
