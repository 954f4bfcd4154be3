import { memo, useLayoutEffect, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { StyleSheet, Text, View } from 'react-native';
import Animated, {
  type SharedValue,
  useAnimatedStyle,
  useSharedValue,
  withSpring,
  withTiming,
} from 'react-native-reanimated';
import { getWeekDayAbbrs, getWeekdayName } from '../lib/dates';
import { clamp01 } from '../lib/rubberBand';
import { SHORT_FADE, SPRING_SNAPPY } from '../ui/motion';
import { MOVING } from '../ui/moving';
import { FONTS, TABULAR, TRACKING } from '../ui/typography';
import {
  DAY_SIZE,
  SELECTION_CIRCLE_DROP,
  textDayFontFamily,
  textDayFontSize,
  WEEK_ROW_HEIGHT,
  WEEK_VERTICAL_MARGIN,
} from '../ui/uiConstants';
import { useReduceMotion } from '../ui/useReduceMotion';
import { useTheme } from '../ui/useTheme';
import { type DayDot, discProximity, stripWeekShift, todayMark, WEEK_DAYS, weekPageOf } from './daysDemoModel';

const NAMES_HEIGHT = 16;
export const STRIP_HEIGHT = NAMES_HEIGHT + WEEK_ROW_HEIGHT;
/** When a task lands on a day, the number of that day is enlarged by this share and springs back. */
const NUMBER_POP = 0.08;
const DOT_SIZE = 4;
const DOT_STEP = 6;
const DONE_BAR = 3 * Math.SQRT2 + 1;
const WEEKEND_OPACITY = 0.5;

/** One day in the strip of days, with all that it shows. */
export interface StripColumn {
  column: number;
  weekday: number;
  date: number;
  /** The number of the day's tasks, including those that are still on their way to it. */
  count: number;
  dots: DayDot[];
  /** True when a task has just landed on this day. */
  received: boolean;
}

interface DotProps {
  x: number;
  color: string;
  done: boolean;
  pops: boolean;
}

function Dot({ x, color, done, pops }: DotProps) {
  const reduceMotion = useReduceMotion();
  const [enters] = useState(pops);
  const shown = useSharedValue(enters ? 0 : 1);
  // biome-ignore lint/correctness/useExhaustiveDependencies: A dot comes once.
  useLayoutEffect(() => {
    if (enters) shown.set(reduceMotion ? withTiming(1, SHORT_FADE) : withSpring(1, SPRING_SNAPPY));
  }, []);
  const look = useAnimatedStyle(() =>
    reduceMotion
      ? { opacity: shown.get(), transform: [{ scale: 1 }] }
      : { opacity: 1, transform: [{ scale: 0.5 + 0.5 * shown.get() }] },
  );
  return (
    <Animated.View style={[styles.dot, { marginLeft: x - DOT_SIZE / 2 }, !done && { backgroundColor: color }, look]}>
      {done &&
        ['-45deg', '45deg'].map((rotate) => (
          <View key={rotate} style={[styles.doneBar, { backgroundColor: color, transform: [{ rotate }] }]} />
        ))}
    </Animated.View>
  );
}

interface StripMotion {
  positionSV: SharedValue<number>;
  todaySV: SharedValue<number>;
  discSV: SharedValue<number>;
}

interface StripDayProps extends StripMotion {
  item: StripColumn;
  isSelected: boolean;
  isInView: boolean;
  dotColors: string[];
  dotsPop: boolean;
}

const StripDay = memo(function StripDay(props: StripDayProps) {
  const { item, isSelected, isInView, dotColors, dotsPop, positionSV, todaySV, discSV } = props;
  const { column, weekday, date, count, dots, received } = item;
  const { t } = useTranslation();
  const { colors } = useTheme();
  const reduceMotion = useReduceMotion();
  const rest = weekday === 0 || weekday === 6 ? WEEKEND_OPACITY : 1;

  const pop = useSharedValue(1);
  const [wasReceived, setReceived] = useState(received);
  useLayoutEffect(() => {
    if (received === wasReceived) return;
    setReceived(received);
    if (!received || reduceMotion) return;
    pop.set(1 + NUMBER_POP);
    pop.set(withSpring(1, SPRING_SNAPPY));
  }, [received, wasReceived, reduceMotion, pop]);

  const numbers = useAnimatedStyle(() => ({ transform: [{ scale: pop.get() }] }));
  const plain = useAnimatedStyle(() => {
    const disc = clamp01(discProximity(positionSV.get(), column) ** 3 * discSV.get());
    return { opacity: rest * (1 - disc) * (1 - todayMark(todaySV.get(), column)) };
  });
  const today = useAnimatedStyle(() => {
    const disc = clamp01(discProximity(positionSV.get(), column) ** 3 * discSV.get());
    return { opacity: (1 - disc) * todayMark(todaySV.get(), column) };
  });
  const onDisc = useAnimatedStyle(() => ({
    opacity: clamp01(discProximity(positionSV.get(), column) ** 3 * discSV.get()),
  }));
  const place = { day: getWeekdayName(weekday), date };
  return (
    <View
      role="img"
      aria-label={
        count > 0 ? t('onboarding.daysDemo.dayTasksA11y', { ...place, count }) : t('onboarding.daysDemo.dayA11y', place)
      }
      {...{ 'aria-current': isSelected ? 'date' : undefined }}
      aria-hidden={!isInView}
      style={styles.cell}
    >
      <View style={styles.day}>
        <Animated.View style={[StyleSheet.absoluteFill, numbers]}>
          {[
            { ink: colors.textPrimary, look: plain },
            { ink: colors.accentInk, look: today },
            { ink: colors.onAccent, look: onDisc },
          ].map(({ ink, look }, index) => (
            <Animated.Text key={index} allowFontScaling={false} style={[styles.number, { color: ink }, look]}>
              {date}
            </Animated.Text>
          ))}
        </Animated.View>
        {dots.length > 0 && (
          <View style={styles.dots}>
            {dots.map(({ list, done }, index) => (
              <Dot
                key={`${list} ${done}`}
                x={(index - (dots.length - 1) / 2) * DOT_STEP}
                color={dotColors[list]}
                done={done}
                pops={dotsPop}
              />
            ))}
          </View>
        )}
      </View>
    </View>
  );
});

interface WeekStripProps extends StripMotion {
  columns: StripColumn[];
  firstDayOfWeek: number;
  selected: number | null;
  weekInView: number;
  dotColors: string[];
  dotsPop: boolean;
  widthSV: SharedValue<number>;
}

/** Two weeks of days under the names of the weekdays. The second week slides in when its days are reached. */
export function Strip(props: WeekStripProps) {
  const { columns, firstDayOfWeek, selected, weekInView, dotColors, dotsPop } = props;
  const { positionSV, todaySV, discSV, widthSV } = props;
  const { colors } = useTheme();
  const reduceMotion = useReduceMotion();
  const band = useAnimatedStyle(() => ({
    transform: [{ translateX: -stripWeekShift(positionSV.get()) * widthSV.get() }],
  }));
  const disc = useAnimatedStyle(() => {
    const width = widthSV.get();
    const column = width / WEEK_DAYS;
    const shown = discSV.get();
    return {
      opacity: width > 0 ? clamp01(shown) : 0,
      transform: [
        { translateX: positionSV.get() * column + (column - DAY_SIZE) / 2 },
        { scale: reduceMotion ? 1 : 0.5 + 0.5 * shown },
      ],
    };
  });
  return (
    <View style={styles.strip}>
      <View style={styles.names} aria-hidden>
        {getWeekDayAbbrs(firstDayOfWeek).map((name, index) => (
          <Text key={index} allowFontScaling={false} style={[styles.name, { color: colors.textMute }]}>
            {name.toLowerCase()}
          </Text>
        ))}
      </View>
      <View style={styles.week}>
        <Animated.View {...MOVING} style={[styles.band, band]}>
          <Animated.View style={[styles.disc, { backgroundColor: colors.accent }, disc]} />
          {columns.map((item) => (
            <StripDay
              key={item.column}
              item={item}
              isSelected={item.column === selected}
              isInView={weekPageOf(item.column) === weekInView}
              dotColors={dotColors}
              dotsPop={dotsPop}
              positionSV={positionSV}
              todaySV={todaySV}
              discSV={discSV}
            />
          ))}
        </Animated.View>
      </View>
    </View>
  );
}

const styles = StyleSheet.create({
  strip: { height: STRIP_HEIGHT },
  names: { height: NAMES_HEIGHT, flexDirection: 'row' },
  name: {
    flex: 1,
    paddingTop: 1.3,
    textAlign: 'center',
    fontFamily: FONTS.mono.regular,
    fontSize: 12,
    letterSpacing: TRACKING.hero,
    ...TABULAR,
  },
  week: { height: WEEK_ROW_HEIGHT, overflow: 'hidden' },
  band: { width: '200%', height: WEEK_ROW_HEIGHT, flexDirection: 'row' },
  disc: {
    position: 'absolute',
    left: 0,
    top: WEEK_VERTICAL_MARGIN + SELECTION_CIRCLE_DROP,
    width: DAY_SIZE,
    height: DAY_SIZE,
    borderRadius: DAY_SIZE / 2,
  },
  cell: { flex: 1, alignItems: 'center', paddingTop: WEEK_VERTICAL_MARGIN },
  day: { width: DAY_SIZE, height: DAY_SIZE },
  number: {
    position: 'absolute',
    left: 0,
    right: 0,
    top: 5,
    textAlign: 'center',
    fontFamily: textDayFontFamily,
    fontSize: textDayFontSize,
    ...TABULAR,
  },
  /** The row of dots reaches from 2 points above the cell's lower edge to 10 points below it. */
  dots: { position: 'absolute', left: 0, right: 0, top: DAY_SIZE - 2, height: 12 },
  dot: { position: 'absolute', left: '50%', top: 4, width: DOT_SIZE, height: DOT_SIZE, borderRadius: DOT_SIZE / 2 },
  doneBar: { position: 'absolute', left: (DOT_SIZE - DONE_BAR) / 2, top: 1.5, width: DONE_BAR, height: 1 },
});
