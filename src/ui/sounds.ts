import { device } from '../platform/device';
import { getStore } from '../store/access';

const SOUND_FILES = { taskComplete: 'task_complete.mp3', taskUncomplete: 'task_uncomplete.mp3' };

export type UiSound = keyof typeof SOUND_FILES;

const loaded = new Set<UiSound>();

/** Lets the app's sounds mix with other audio. To be repeated after recording a video, which can change that. */
export async function restoreUiSoundCategory(): Promise<void> {
  try {
    await device().sounds.setAmbientCategory();
  } catch (error) {
    console.warn('[SoundManager] setCategory failed', error);
  }
}

/** Loads the sounds one after another. One that cannot be loaded stays silent. */
export async function preloadSounds(): Promise<void> {
  await restoreUiSoundCategory();
  for (const [key, fileName] of Object.entries(SOUND_FILES) as Array<[UiSound, string]>) {
    try {
      await device().sounds.load(key, fileName);
      loaded.add(key);
    } catch (error) {
      console.warn('[SoundManager] Failed to preload sound:', key, error);
    }
  }
  console.info('[SoundManager] Preloaded sounds:', [...loaded]);
}

export function playSound(key: UiSound): void {
  if (!getStore()?.getState().settings?.soundEnabled || !loaded.has(key)) return;
  device()
    .sounds.play(key)
    .catch(() => console.warn('[SoundManager] Playback failed:', key));
}
