import { dedupDefaultLists } from '../db/defaultLists';
import { initializeDatabase } from '../db/initialize';
import { getLanguageSetting } from '../db/settingsRow';
import i18n, { initI18n } from '../i18n/i18n';
import { device } from '../platform/device';
import { configureAppStore } from './configureStore';
import { joinSubsystems, startBackgroundWork } from './wiring';

// One launch for the process, however many gates are mounted.
let storeReady = false;
let launchBegun = false;
const readinessListeners = new Set<(ready: boolean) => void>();

export const isStoreReady = () => storeReady;

export function onStoreReady(listener: (ready: boolean) => void): () => void {
  readinessListeners.add(listener);
  return () => readinessListeners.delete(listener);
}

export function markStoreReady(): void {
  storeReady = true;
  for (const listener of [...readinessListeners]) listener(true);
}

/** Tells the user that the app cannot start, in place of an empty planner, and offers to try again. */
function showFailure(error: unknown): void {
  console.error('[SQLiteGate] launch failed', error);
  // The translations may not have been set up yet.
  if (!i18n.isInitialized) initI18n(null);
  device().launchScreen.showFailure(
    i18n.t('launch.failedTitle'),
    i18n.t('launch.failedMessage'),
    i18n.t('launch.retry'),
    () => void launch(),
  );
}

export async function launch(): Promise<void> {
  try {
    await initializeDatabase();
    try {
      await dedupDefaultLists();
    } catch (error) {
      console.warn('[SQLiteGate] startup dedup failed', error);
    }
    initI18n(getLanguageSetting());
    joinSubsystems();
    await configureAppStore(markStoreReady);
  } catch (error) {
    showFailure(error);
    return;
  }
  startBackgroundWork();
}

export function launchOnce(): void {
  if (launchBegun) return;
  launchBegun = true;
  void launch();
}
