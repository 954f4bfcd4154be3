import { AppRegistry } from 'react-native';
import { provideDevice } from '../src/platform/device';
import { startAppWorker } from './appWorker';
import { claimDatabase, onTakeOverRequest, takeDatabaseOver } from './database/ownership';
import { createPageSqlite } from './database/pageSqlite';
import { PageStore } from './database/pageStore';
import { deleteFilesAfter } from './device/files';
import { createPageDevice } from './device/pageDevice';
import { launchScreen, showLaunchMessage } from './launchScreen';
import { pageTexts } from './pageTexts';
import { followChosenTheme } from './pageTheme';
import { installTestHooks } from './testHooks';

/** Loaded before the first drawing: text is measured once, and must not change its width later. */
async function loadFonts(): Promise<void> {
  const faces = [...document.fonts].map((face) => document.fonts.load(`16px ${face.family}`, 'aą'));
  // Without the files the system's own font has to do.
  await Promise.all(faces).catch((error) => console.warn('fonts are missing', error));
}

async function ownDatabase(): Promise<void> {
  if (await claimDatabase()) return;

  // The other window may by now run a newer version, and older code must not open what that one has written.
  const renew = () => location.reload();
  navigator.serviceWorker.addEventListener('controllerchange', renew);
  await new Promise<void>((resolve) => {
    showLaunchMessage(
      pageTexts.elsewhereTitle,
      pageTexts.elsewhere,
      pageTexts.useHere,
      () => void takeDatabaseOver().then(resolve),
    );
  });
  navigator.serviceWorker.removeEventListener('controllerchange', renew);
}

function showStorageRefusal(reason: unknown): void {
  document.getElementById('storage-notice')?.remove();
  if (!reason) return;
  console.error('pages cannot be stored', reason);
  const notice = document.createElement('div');
  notice.id = 'storage-notice';
  notice.role = 'alert';
  notice.textContent = pageTexts.notStored;
  document.body.append(notice);
}

async function openDatabase() {
  await ownDatabase();
  const opening = PageStore.open(showStorageRefusal);
  onTakeOverRequest(async () => {
    const store = await opening;
    // The app saves what is being written, as it does when the page closes: by then the database is another window's.
    dispatchEvent(new Event('pagehide'));
    await store.close();
  });
  const store = await opening;
  deleteFilesAfter(() => store.settled());
  if (new URLSearchParams(location.search).has('test')) installTestHooks(store);
  return createPageSqlite(store);
}

export async function startPage(): Promise<void> {
  try {
    // Elsewhere browsers offer neither locks nor private files.
    if (!isSecureContext) throw new Error(pageTexts.insecure);
    const [sqlite] = await Promise.all([openDatabase(), startAppWorker(), loadFonts()]);
    provideDevice(createPageDevice(sqlite, launchScreen));
    Object.assign(globalThis, { __tolvoLogicStartMs: performance.now() });
    // Only now: the app's modules may ask for the device while they load.
    const [{ default: SQLiteGate }, { onStoreReady }] = await Promise.all([
      import('../src/app/SQLiteGate'),
      import('../src/app/launch'),
    ]);
    onStoreReady(followChosenTheme);
    AppRegistry.registerComponent('tolvo', () => SQLiteGate);
    AppRegistry.runApplication('tolvo', { rootTag: document.getElementById('app') as never });
    // Asked without a dialog; a browser short of space then spares what is stored here.
    void navigator.storage.persist();
  } catch (error) {
    console.error('the page cannot start', error);
    showLaunchMessage(pageTexts.failedTitle, String(error), pageTexts.retry, () => location.reload());
  }
}
