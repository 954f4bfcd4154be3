import { device } from '../platform/device';
import type { NativeTolvoHaptics } from '../platform/system';
import { getStore } from '../store/access';

const IMPACTS = ['light', 'soft', 'medium', 'rigid', 'heavy'];
const NOTIFICATIONS = ['success', 'warning', 'error'];

/** @offered Every effect that Android's haptics module plays: impacts, the selection tick and notifications. */
export const ANDROID_EFFECTS = [...IMPACTS, 'selection', ...NOTIFICATIONS];

/** The beats of each pattern: milliseconds from its start, and the effect. */
export const ANDROID_PRESET_BEATS: Record<string, Array<[offset: number, effect: string]>> = {
  triumph: [
    [0, 'light'],
    [120, 'light'],
    [260, 'medium'],
    [420, 'medium'],
    [600, 'heavy'],
    [750, 'heavy'],
    [900, 'heavy'],
  ],
  chime: [
    [0, 'light'],
    [180, 'medium'],
  ],
};

let found: NativeTolvoHaptics | null | undefined;

/** Looks the module up only once: if it is missing, it stays missing for as long as the process lives. */
function androidHapticsModule(platform: string): NativeTolvoHaptics | null {
  if (platform !== 'android') return null;
  if (found === undefined) {
    try {
      found = device().haptics;
    } catch {
      // Without this module, the system's own presets are played.
      found = null;
    }
  }
  return found;
}

const isEnabled = () => getStore()?.getState().settings?.hapticsEnabled === true;

function play(effect: string): void {
  if (!isEnabled()) return;
  const { platform, hapticPresets } = device();
  (androidHapticsModule(platform) ?? hapticPresets)?.play(effect);
}

/** "light", "soft", "medium", "rigid" or "heavy"; anything else is light. */
export function hapticImpact(style: string): void {
  play(IMPACTS.includes(style) ? style : 'light');
}

/** "success", "warning" or "error"; anything else is a success. */
export function hapticNotification(type?: string): void {
  play(type && NOTIFICATIONS.includes(type) ? type : 'success');
}

export function hapticSelection(): void {
  play('selection');
}

/** A pattern of several beats: "triumph" or "chime". */
export function hapticPreset(name: string): void {
  if (!isEnabled()) return;
  const { platform, hapticPresets } = device();
  const module = androidHapticsModule(platform);
  if (!module) {
    hapticPresets?.playPattern(name);
    return;
  }
  const beats = ANDROID_PRESET_BEATS[name];
  if (!beats) return;
  module.playBeats(
    beats.map(([, effect]) => effect),
    beats.map(([offset]) => offset),
  );
}

export function preloadHaptics(names: string[] = []): void {
  const { platform, hapticPresets } = device();
  if (!names.length || androidHapticsModule(platform)) return;
  // A pattern that failed to preload may still play later.
  hapticPresets?.preload(names).catch(() => {});
}
