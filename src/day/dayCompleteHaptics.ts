import { hapticPreset, preloadHaptics } from '../ui/haptics';

const DAY_COMPLETE_PRESET = 'triumph';
const LIST_COMPLETE_PRESET = 'chime';

export function playDayCompleteHaptic(): void {
  hapticPreset(DAY_COMPLETE_PRESET);
}

export function playListCompleteHaptic(): void {
  hapticPreset(LIST_COMPLETE_PRESET);
}

/** Loads the haptic patterns in advance, so that the first celebration does not feel late. */
export function preloadDayCompleteHaptics(): void {
  preloadHaptics([DAY_COMPLETE_PRESET, LIST_COMPLETE_PRESET]);
}
