import { useEffect, useLayoutEffect, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { StyleSheet, View } from 'react-native';
import Animated, {
  type SharedValue,
  useAnimatedStyle,
  useSharedValue,
  withSequence,
  withSpring,
  withTiming,
} from 'react-native-reanimated';
import { scheduleOnRN } from 'react-native-worklets';
import { getWeekdayName } from '../lib/dates';
import { device } from '../platform/device';
import { SHORT_FADE, SPRING_SETTLE } from '../ui/motion';
import { ROW_HEIGHT } from '../ui/uiConstants';
import { useReduceMotion } from '../ui/useReduceMotion';
import { DayName, HEADER_HEIGHT } from './DemoHeading';
import { DemoPanel } from './DemoPanel';
import { DemoRowFace, useDemoTick } from './DemoRowFace';
import { STORY_SPRING, TOLVO_LIFT } from './storyMotion';
import { DEMO_ROW_COUNT, type DemoTask, type PlacedTask } from './tolvoDemoModel';
import type { LeavingDay, TolvoShown } from './tolvoStory';

const ROWS_HEIGHT = DEMO_ROW_COUNT * ROW_HEIGHT;
const PANEL_HEIGHT = HEADER_HEIGHT + ROWS_HEIGHT + 8;

interface Slide {
  widthSV: SharedValue<number>;
  /** Where the slide begins, in panel widths: 0 is in place, -1 is out of sight on the left. */
  from: number;
  to: number;
  onEnd?: () => void;
}

/** Slides a view into place or out of it once, as soon as it is mounted. With reduced motion it fades instead. */
function useSlide({ widthSV, from, to, onEnd }: Slide) {
  const reduceMotion = useReduceMotion();
  const [isFading] = useState(reduceMotion);
  const way = useSharedValue(from === to ? 1 : 0);
  // biome-ignore lint/correctness/useExhaustiveDependencies: A piece moves once, as it was when it began.
  useLayoutEffect(() => {
    if (from === to) return;
    const ended = (finished?: boolean) => {
      'worklet';
      if (finished && onEnd) scheduleOnRN(onEnd);
    };
    way.set(isFading ? withTiming(1, SHORT_FADE, ended) : withSpring(1, STORY_SPRING, ended));
  }, []);
  return useAnimatedStyle(() => {
    const done = way.get();
    if (isFading) return { opacity: to === 0 ? done : 1 - done, transform: [{ translateX: 0 }] };
    return { opacity: 1, transform: [{ translateX: (from + (to - from) * done) * widthSV.get() }] };
  });
}

function DayHeader({ day, enters, widthSV }: { day: number; enters: boolean; widthSV: SharedValue<number> }) {
  const [from] = useState(enters ? 1 : 0);
  const slide = useSlide({ widthSV, from, to: 0 });
  return (
    <Animated.View style={[styles.header, slide]}>
      <DayName weekday={day} />
    </Animated.View>
  );
}

interface DemoRowProps {
  task: DemoTask;
  slot: number;
  /** True while the previous day slides away. The row moves to its new place only after that. */
  isHeld: boolean;
  liftSV: SharedValue<number>;
  onTicked: (id: string) => void;
}

function DemoRow({ task, slot, isHeld, liftSV, onTicked }: DemoRowProps) {
  const { t } = useTranslation();
  const reduceMotion = useReduceMotion();
  const slotSV = useSharedValue(slot);
  const seen = useSharedValue(1);
  const movedTo = useRef(slot);
  // biome-ignore lint/correctness/useExhaustiveDependencies: Only another slot moves the row.
  useEffect(() => {
    if (isHeld || movedTo.current === slot) return;
    movedTo.current = slot;
    if (!reduceMotion) return slotSV.set(withSpring(slot, SPRING_SETTLE));
    const moveUnseen = (finished?: boolean) => {
      'worklet';
      if (finished) slotSV.set(slot);
    };
    seen.set(withSequence(withTiming(0, SHORT_FADE, moveUnseen), withTiming(1, SHORT_FADE)));
  }, [slot, isHeld]);
  const { checkStyle, strikeStyle } = useDemoTick(task.done, () => onTicked(task.id));
  const place = useAnimatedStyle(() => ({
    opacity: seen.get(),
    transform: [{ translateY: slotSV.get() * ROW_HEIGHT }, { scale: 1 + TOLVO_LIFT * liftSV.get() }],
  }));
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

const StillRow = ({ row }: { row: PlacedTask }) => {
  const { t } = useTranslation();
  return (
    <View style={[styles.row, { top: row.slot * ROW_HEIGHT }]}>
      <DemoRowFace title={t(row.titleKey as never)} done={row.done} />
    </View>
  );
};

interface OutgoingDayProps {
  leaving: LeavingDay;
  to: -1 | 1;
  widthSV: SharedValue<number>;
  onGone: (run: number) => void;
}

/** The day that slides off the screen, drawn with rows that do not animate. */
function OutgoingDay({ leaving: { run, day, rows }, to, widthSV, onGone }: OutgoingDayProps) {
  const slide = useSlide({ widthSV, from: 0, to, onEnd: () => onGone(run) });
  return (
    <Animated.View style={[StyleSheet.absoluteFill, styles.untouched, slide]} aria-hidden>
      <View style={styles.header}>
        <DayName weekday={day} />
      </View>
      <View style={styles.rows}>
        {rows.map((row) => (
          <StillRow key={row.id} row={row} />
        ))}
      </View>
    </Animated.View>
  );
}

interface DayContentProps extends Pick<TolvoDemoProps, 'demo' | 'outgoing' | 'liftSV' | 'onTicked' | 'onTolvoLanded'> {
  enters: boolean;
  widthSV: SharedValue<number>;
}

function DayContent({ demo, outgoing, liftSV, onTicked, onTolvoLanded, enters, widthSV }: DayContentProps) {
  const [from] = useState(enters ? -1 : 0);
  const slide = useSlide({ widthSV, from, to: 0 });
  return (
    <Animated.View style={[StyleSheet.absoluteFill, slide]}>
      <DayHeader key={demo.night} day={demo.day} enters={demo.night > 0} widthSV={widthSV} />
      <View style={styles.rows}>
        {demo.tasks.map((task, slot) => (
          <DemoRow key={task.id} task={task} slot={slot} isHeld={!!outgoing} liftSV={liftSV} onTicked={onTicked} />
        ))}
      </View>
      {outgoing && (
        <OutgoingDay key={outgoing.night} leaving={outgoing} to={-1} widthSV={widthSV} onGone={onTolvoLanded} />
      )}
    </Animated.View>
  );
}

interface TolvoDemoProps extends Pick<TolvoShown, 'demo' | 'outgoing' | 'rewind' | 'generation'> {
  /** Whether screen readers announce each new day. */
  announces: boolean;
  liftSV: SharedValue<number>;
  onTicked: (id: string) => void;
  onTolvoLanded: (run: number) => void;
  onRewound: (run: number) => void;
  onHorizon?: (y: number) => void;
}

/**
 * The first page's story with its three tasks: at night the finished ones slide away with their day, and the others
 * move up into the next day.
 */
export function TolvoDemo(props: TolvoDemoProps) {
  const { demo, outgoing, rewind, generation, announces, liftSV, onTicked, onTolvoLanded, onRewound, onHorizon } =
    props;
  const widthSV = useSharedValue(0);
  const { night, day } = demo;
  useEffect(() => {
    if (announces && night > 0) device().accessibility.announce(getWeekdayName(day));
  }, [announces, night, day]);
  return (
    <DemoPanel height={PANEL_HEIGHT} onHorizon={onHorizon} onWidth={(width) => widthSV.set(width)}>
      <DayContent
        key={generation}
        demo={demo}
        outgoing={outgoing}
        liftSV={liftSV}
        onTicked={onTicked}
        onTolvoLanded={onTolvoLanded}
        enters={!!rewind}
        widthSV={widthSV}
      />
      {rewind && (
        <OutgoingDay key={`rewind:${generation}`} leaving={rewind} to={1} widthSV={widthSV} onGone={onRewound} />
      )}
    </DemoPanel>
  );
}

const styles = StyleSheet.create({
  header: { height: HEADER_HEIGHT },
  rows: { height: ROWS_HEIGHT },
  row: { position: 'absolute', left: 0, right: 0, top: 0 },
  untouched: { pointerEvents: 'none' },
});
