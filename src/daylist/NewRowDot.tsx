import { useEffect } from 'react';
import { StyleSheet } from 'react-native';
import Animated, {
  cancelAnimation,
  Easing,
  makeMutable,
  useAnimatedStyle,
  withRepeat,
  withTiming,
} from 'react-native-reanimated';
import { deepenToContrast, flattenOver } from '../ui/colorContrast';
import type { Theme } from '../ui/colorThemes';
import { ROW_HEIGHT } from '../ui/uiConstants';
import { useReduceMotion } from '../ui/useReduceMotion';
import type { MovingStyle } from './faceProps';
import { NEW_DOT_CENTRE, NEW_DOT_SIZE } from './rowMetrics';
import { ROW_PRESS_TINT_DARK, ROW_PRESS_TINT_LIGHT } from './rowPressTint';

const NEW_ROW_DOT_SIZE = NEW_DOT_SIZE;
const NEW_ROW_DOT_CENTRE = NEW_DOT_CENTRE;
const MINIMUM_CONTRAST = 3;
const PULSE_HALF_MS = 1200;
const PULSE_EASING = Easing.bezier(0.42, 0, 0.58, 1);
const PULSE_SCALE = 1.4;
const PULSE_OPACITY = 0.65;

/** The pulse that all dots on all pages share. It runs from 0 to 1 and back. */
const newRowPulseSV = makeMutable(0);
let holders = 0;
let isCovered = false;
let isRunning = false;

function startOrRest(): void {
  const isDue = holders > 0 && !isCovered;
  if (isDue === isRunning) return;
  isRunning = isDue;
  cancelAnimation(newRowPulseSV);
  newRowPulseSV.set(0);
  if (isDue) newRowPulseSV.set(withRepeat(withTiming(1, { duration: PULSE_HALF_MS, easing: PULSE_EASING }), -1, true));
}

/** Stops the pulse while another screen covers the dots, as nobody would see it. */
export function coverNewRows(covered: boolean): void {
  isCovered = covered;
  startOrRest();
}

/** Keeps the pulse going until the function that this returns is called. */
function holdNewRowPulse(): () => void {
  holders += 1;
  startOrRest();
  return () => {
    holders -= 1;
    // Waits for the next frame: if another page has begun to show dots by then, the pulse goes on without a jolt.
    requestAnimationFrame(startOrRest);
  };
}

/** The style for the dots of a list; they pulse while `active`. */
export function useNewRowPulse(active: boolean) {
  const reduceMotion = useReduceMotion();
  useEffect(() => (active && !reduceMotion ? holdNewRowPulse() : undefined), [active, reduceMotion]);
  return useAnimatedStyle(() => {
    const pulse = newRowPulseSV.get();
    return { opacity: 1 - (1 - PULSE_OPACITY) * pulse, transform: [{ scale: 1 + (PULSE_SCALE - 1) * pulse }] };
  });
}

/** A list's colour, deepened until it has enough contrast with the page and with a pressed row. */
export function newRowDotInk(color: string | null | undefined, { dark, colors }: Theme): string {
  const pressed = flattenOver(dark ? ROW_PRESS_TINT_DARK : ROW_PRESS_TINT_LIGHT, colors.bgCanvas);
  const backgrounds = [colors.bgCanvas, pressed];
  return deepenToContrast(color || colors.textSecondary, colors.textPrimary, backgrounds, MINIMUM_CONTRAST);
}

/** The dot's `left`. `offset` is the distance from the row's outer left edge to the view that the dot is placed in. */
export function newRowDotLeft(offset: number): number {
  return NEW_ROW_DOT_CENTRE - offset - NEW_ROW_DOT_SIZE / 2;
}

interface NewRowDotProps {
  left: number;
  /** The colour of the item's list, as `newRowDotInk` deepens it for contrast. */
  color: string;
  pulseStyle: MovingStyle;
}

/** Marks a row that somebody else has added and the user has not seen yet. */
export function NewRowDot({ left, color, pulseStyle }: NewRowDotProps) {
  return <Animated.View style={[styles.dot, { left, backgroundColor: color }, pulseStyle]} />;
}

const styles = StyleSheet.create({
  dot: {
    position: 'absolute',
    top: (ROW_HEIGHT - NEW_ROW_DOT_SIZE) / 2,
    width: NEW_ROW_DOT_SIZE,
    height: NEW_ROW_DOT_SIZE,
    borderRadius: NEW_ROW_DOT_SIZE / 2,
    pointerEvents: 'none',
  },
});
