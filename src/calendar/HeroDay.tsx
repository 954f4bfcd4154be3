import { type ReactNode, useEffect, useState } from 'react';
import { type StyleProp, StyleSheet, Text, type TextStyle, View } from 'react-native';
import Animated, { useAnimatedStyle, useSharedValue, withDelay, withSpring, withTiming } from 'react-native-reanimated';
import { Unhurried } from '../ui/Unhurried';
import { useReduceMotion } from '../ui/useReduceMotion';
import {
  type DayDigit,
  type DayNumberFace,
  type DigitRole,
  type DigitVariant,
  type DigitWidths,
  dayDigitMotion,
  dayDigitStyle,
  initialHeroDay,
  nextHeroDay,
  planDayNumberChange,
  REDUCED_VARIANT,
  REST_SHIFT_SPRING,
  restingDigits,
  restShiftFor,
} from './dayNumberChange';
import { getDayNumberVariant, useDayNumberReplay } from './motionLab';

/** The widths of the ten digits, measured once when the first number is shown. */
let digitWidths: DigitWidths | null = null;

const DIGITS = [...'0123456789'];

/** Renders each digit invisibly to measure its width. */
function DigitRuler({ textStyle, onMeasured }: { textStyle: StyleProp<TextStyle>; onMeasured(): void }) {
  const [found] = useState(() => new Map<string, number>());
  const note = (digit: string, width: number) => {
    found.set(digit, width);
    if (found.size < DIGITS.length) return;
    digitWidths = Object.fromEntries(found);
    onMeasured();
  };
  return (
    <View style={styles.over} pointerEvents="none" aria-hidden>
      {DIGITS.map((digit) => (
        <Text
          key={digit}
          allowFontScaling={false}
          style={[textStyle, styles.unseen]}
          onLayout={({ nativeEvent }) => note(digit, nativeEvent.layout.width)}
        >
          {digit}
        </Text>
      ))}
    </View>
  );
}

interface DigitLook {
  role: DigitRole;
  variant: DigitVariant;
  dir: DayNumberFace['dir'];
  rowHeight: number;
  textStyle: StyleProp<TextStyle>;
}

function MovingDigit({ digit, role, variant, dir, rowHeight, textStyle }: DigitLook & { digit: DayDigit }) {
  const progress = useSharedValue(0);
  const [motion] = useState(() => dayDigitMotion(variant, role, digit.order));
  useEffect(() => {
    const change = 'timing' in motion ? withTiming(1, motion.timing) : withSpring(1, motion.spring);
    progress.set(motion.delay ? withDelay(motion.delay, change) : change);
  }, [motion, progress]);
  const look = useAnimatedStyle(() => dayDigitStyle(variant, role, progress.get(), dir, rowHeight));
  return (
    <Animated.View style={[variant === 'tear' && role === 'old' && styles.torn, look]}>
      <Text allowFontScaling={false} style={textStyle}>
        {digit.char}
      </Text>
    </Animated.View>
  );
}

function Digits({ digits, ...look }: DigitLook & { digits: DayDigit[] }) {
  return digits.map((digit, place) =>
    digit.moves ? (
      <MovingDigit key={place} digit={digit} {...look} />
    ) : (
      // An unchanged digit is visible in the new number. In the old number it is invisible and only keeps its place.
      <Text key={place} allowFontScaling={false} style={[look.textStyle, look.role === 'old' && styles.unseen]}>
        {digit.char}
      </Text>
    ),
  );
}

interface FaceProps {
  face: DayNumberFace;
  rowHeight: number;
  textStyle: StyleProp<TextStyle>;
  children: ReactNode;
}

/** One number and the animation that brings it in. Both are fixed at the first render. */
function Face({ face: { num, from, dir, variant }, rowHeight, textStyle, children }: FaceProps) {
  const reduceMotion = useReduceMotion();
  const [plan] = useState(() => (from !== null && from !== num ? planDayNumberChange(from, num) : null));
  const [drawnVariant] = useState<DigitVariant>(() =>
    reduceMotion ? REDUCED_VARIANT : (variant ?? getDayNumberVariant()),
  );
  const [startShift] = useState(() => (from === null || reduceMotion ? 0 : restShiftFor(from, num, digitWidths)));
  const shift = useSharedValue(startShift);
  useEffect(() => {
    if (startShift) shift.set(withSpring(0, REST_SHIFT_SPRING));
  }, [startShift, shift]);
  const slide = useAnimatedStyle(() => ({ transform: [{ translateX: shift.get() }] }));
  const look = { variant: drawnVariant, dir, rowHeight, textStyle };
  return (
    <>
      <View role="img" aria-label={num} style={styles.digits}>
        <Digits digits={plan?.next ?? restingDigits(num)} role="new" {...look} />
        {plan && (
          <View style={styles.over} pointerEvents="none" aria-hidden>
            <Digits digits={plan.prev} role="old" {...look} />
          </View>
        )}
      </View>
      <Animated.View style={[styles.rest, slide]}>{children}</Animated.View>
    </>
  );
}

interface HeroDayProps {
  /** The day that the number belongs to, as YYYY-MM-DD. */
  date: string;
  num: string;
  /** Height of the text's row. A changing digit rolls by that much. */
  rowHeight: number;
  numColor: string;
  textStyle: StyleProp<TextStyle>;
  /** The text after the number. It slides sideways when the number's width changes. */
  children: ReactNode;
}

/** Today's number. When another day of the month begins, its digits change one after the other, from the right. */
export function HeroDay({ date, num, rowHeight, numColor, textStyle, children }: HeroDayProps) {
  const replay = useDayNumberReplay();
  const [hero, setHero] = useState(() => initialHeroDay({ date, num, replay }));
  if (date !== hero.date || num !== hero.num || replay.token !== hero.replayToken)
    setHero(nextHeroDay(hero, { date, num, replay }));
  const [isMeasured, setMeasured] = useState(!!digitWidths);
  return (
    <View style={styles.row}>
      <Face key={hero.face.key} face={hero.face} rowHeight={rowHeight} textStyle={[textStyle, { color: numColor }]}>
        {children}
      </Face>
      {!isMeasured && (
        <Unhurried>
          <DigitRuler textStyle={textStyle} onMeasured={() => setMeasured(true)} />
        </Unhurried>
      )}
    </View>
  );
}

const styles = StyleSheet.create({
  row: { flexDirection: 'row', alignItems: 'center', flexShrink: 1 },
  digits: { flexDirection: 'row' },
  over: { position: 'absolute', top: 0, left: 0, flexDirection: 'row' },
  rest: { flexDirection: 'row', alignItems: 'center', flexShrink: 1 },
  torn: { transformOrigin: 'left top' },
  unseen: { opacity: 0 },
});
