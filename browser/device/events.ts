import { getTodayString } from '../../src/lib/dates';
import type { NativeTolvoEventEmitter } from '../../src/platform/nativeModules';
import { Listeners } from './listeners';
import { eachMinute } from './minuteClock';

const NOTE_EDITOR_CONTRACT = 2;

/** Makes the app pull changes at once. Only tests can send this event, since the service has no way to wake a page. */
const REMOTE_SYNC_EVENT = 'tolvo-remote-sync';

export function createEvents(): NativeTolvoEventEmitter {
  const dayChanged = new Listeners();
  const remoteSync = new Listeners();
  let day = getTodayString();
  let heard = false;

  const checkDay = () => {
    const today = getTodayString();
    // If the day changes before the app listens, `setListenersSetup` reports the change.
    if (!heard || today === day) return;
    day = today;
    dayChanged.tell();
  };
  eachMinute(checkDay);
  addEventListener(REMOTE_SYNC_EVENT, () => remoteSync.tell());

  return {
    onDayChanged: (callback) => dayChanged.add(callback),
    onRemoteSyncSignal: (callback) => remoteSync.add(callback),
    setListenersSetup: () => {
      heard = true;
      checkDay();
    },
    getNoteEditorContract: () => NOTE_EDITOR_CONTRACT,
  };
}
