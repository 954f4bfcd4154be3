import type { HapticPresets } from '../../src/platform/system';
import { ANDROID_PRESET_BEATS } from '../../src/ui/haptics';

/** For each effect, the milliseconds of vibration, pause, vibration and so on. */
const VIBRATIONS: Record<string, number[]> = {
  selection: [5],
  light: [10],
  soft: [14],
  medium: [20],
  rigid: [16],
  heavy: [32],
  success: [14, 80, 24],
  warning: [24, 100, 14],
  error: [20, 60, 20, 60, 32],
};

function vibrate(pattern: number[]): void {
  // Before the user's first tap or key, the browser refuses to vibrate, and writes an error to its console.
  if (navigator.userActivation?.hasBeenActive !== false) navigator.vibrate?.(pattern);
}

/** Turns beats, each with its offset from the start, into vibrations and the pauses between them. */
function vibrationOf(beats: Array<[offset: number, effect: string]>): number[] {
  const pattern: number[] = [];
  let end = 0;
  for (const [offset, effect] of beats) {
    const [length] = VIBRATIONS[effect];
    if (pattern.length) pattern.push(offset - end);
    pattern.push(length);
    end = offset + length;
  }
  return pattern;
}

export const haptics: HapticPresets = {
  play: (effect) => vibrate(VIBRATIONS[effect] ?? []),
  playPattern: (name) => vibrate(vibrationOf(ANDROID_PRESET_BEATS[name] ?? [])),
  preload: async () => {},
};
