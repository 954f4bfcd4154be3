import { clamp } from '../lib/rubberBand';

/** Caps the start velocity of a critically damped spring so that it never carries the value past its target. */
export function pagerReleaseVelocity(
  velocity: number,
  from: number,
  to: number,
  config: { stiffness: number; mass: number },
): number {
  'worklet';
  const cap = Math.sqrt(config.stiffness / config.mass) * Math.abs(to - from);
  return clamp(velocity, -cap, cap);
}
