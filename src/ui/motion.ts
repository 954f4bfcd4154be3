import { Easing, ReduceMotion } from 'react-native-reanimated';

export interface Spring {
  mass: number;
  stiffness: number;
  damping: number;
}

/** A spring with this undamped period, in seconds. `factor` is twice the damping ratio. */
function spring(period: number, factor: number): Spring {
  const stiffness = ((2 * Math.PI) / period) ** 2;
  return { mass: 1, stiffness, damping: factor * Math.sqrt(stiffness) };
}

export const SPRING_SNAPPY = spring(0.25, 1.6);
export const SPRING_SETTLE = spring(0.4, 1.5);
export const SPRING_BOUNCY = spring(0.5, 1.2);
export const SPRING_GENTLE = spring(0.6, 1.8);
export const SPRING_STORY = spring(1.4, 1.6);

/** @offered The lowest damping ratio of all presets. */
export const MIN_DAMPING_RATIO = 0.6;

/** A fade that also replaces other motion when the system asks for reduced motion, so it runs even then. */
export const SHORT_FADE = { duration: 150, reduceMotion: ReduceMotion.Never };

/** The onboarding story is told by its motion, so it runs in full even with reduced motion. */
export const STORY_CLOCK = { duration: 1600, easing: Easing.inOut(Easing.cubic), reduceMotion: ReduceMotion.Never };

function dampingOf({ mass, stiffness, damping }: Spring) {
  'worklet';
  const omega = Math.sqrt(stiffness / mass);
  const ratio = damping / (2 * Math.sqrt(stiffness * mass));
  return { omega, ratio, decay: ratio * omega, damped: omega * Math.sqrt(Math.max(0, 1 - ratio * ratio)) };
}

/** Milliseconds until a spring released at rest first reaches its target; for underdamped springs. */
export function springArrivalMs(config: Spring): number {
  const { ratio, damped } = dampingOf(config);
  return ((Math.PI - Math.acos(ratio)) / damped) * 1000;
}

/** Milliseconds until a spring swings by less than `tolerance` of its way; for underdamped springs. */
export function springSettleMs(config: Spring, tolerance = 0.001): number {
  const { decay, damped } = dampingOf(config);
  const amplitude = Math.sqrt(1 + (decay / damped) ** 2);
  return (Math.log(amplitude / tolerance) / decay) * 1000;
}

/** How much of its way a spring that was released at rest has gone after `ms`, from 0 to about 1. */
export function springFromRest(config: Spring, ms: number): number {
  'worklet';
  if (!(ms > 0)) return 0;

  const t = ms / 1000;
  const { omega, ratio, decay, damped } = dampingOf(config);
  if (ratio < 1) {
    return 1 - Math.exp(-decay * t) * (Math.cos(damped * t) + (decay / damped) * Math.sin(damped * t));
  }
  if (ratio === 1) return 1 - Math.exp(-omega * t) * (1 + omega * t);

  const root = omega * Math.sqrt(ratio * ratio - 1);
  const fast = -decay - root;
  const slow = -decay + root;
  return 1 + (fast * Math.exp(slow * t) - slow * Math.exp(fast * t)) / (slow - fast);
}
