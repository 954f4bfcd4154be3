import { AppRegistry } from 'react-native';
import { onStoreReady } from '../src/app/launch';
import SQLiteGate from '../src/app/SQLiteGate';
import { provideDevice } from '../src/platform/device';
import type { SqliteBinding } from '../src/platform/sqlite';
import type { PageStore } from './database/pageStore';
import { deleteFilesAfter } from './device/files';
import { createPageDevice } from './device/pageDevice';
import { keepPlaceOverRestart } from './keptPlace';
import { launchScreen, tellWhenLate } from './launchScreen';
import { followChosenTheme } from './pageTheme';
import { askToKeepData } from './persistentStorage';
import { installTestHooks } from './testHooks';

export function startApp(store: PageStore, sqlite: SqliteBinding): void {
  deleteFilesAfter(() => store.settled());
  if (new URLSearchParams(location.search).has('test')) installTestHooks(store);
  provideDevice(createPageDevice(sqlite, launchScreen));
  Object.assign(globalThis, { __tolvoLogicStartMs: performance.now() });
  tellWhenLate(new Promise(onStoreReady));
  onStoreReady(followChosenTheme);
  onStoreReady(askToKeepData);
  keepPlaceOverRestart();
  AppRegistry.registerComponent('tolvo', () => SQLiteGate);
  AppRegistry.runApplication('tolvo', { rootTag: document.getElementById('app') as never });
}
