import { getDb } from '../db/connection';
import { deleteSeededDefaults } from '../db/defaultLists';
import { getAllListsForExport, getAllScheduleOptionsForExport, getAllTasksForExport } from '../db/exportRows';
import { foldMergedLists, seededListIds } from '../db/mergedLists';
import { whenWritesSettled } from '../db/queue';
import type { SyncChange } from '../db/records';
import { getSyncMeta, setInitialUploadCompleted } from '../db/syncMeta';
import { clearLocalDataOnLogout } from '../db/wipe';
import { getCurrentDateTimeString } from '../lib/dates';
import { isUuidV4 } from '../lib/ids';
import { device } from '../platform/device';
import type { AlertButton } from '../platform/system';
import { getStore } from '../store/access';
import { setActiveFilter, setInitialSyncOverlayVisible } from '../store/sessionSlice';
import { abandonSignIn } from './account';
import { AuthManager } from './authManager';
import { hasLocalUserData } from './initialUpload';
import { cancelAllAlarms } from './localWipe';
import { rehydrateFromDatabase } from './rehydrate';
import { syncApi } from './syncApi';

// A first sign-in may bring together an account and a phone that both hold data. Until the user has chosen, nothing is
// synced and nothing is deleted.

type Choice = 'merge' | 'replace' | 'signOut';

function ask(title: string, message: string, buttons: Array<[Choice, AlertButton]>): Promise<Choice> {
  return new Promise((resolve) => {
    device().alerts.show({
      title,
      message,
      cancelable: false,
      buttons: buttons.map(([choice, button]) => ({ ...button, onPress: () => resolve(choice) })),
    });
  });
}

const askWhatToKeep = () =>
  ask(
    'Account already has data',
    'This account already has tasks on another device. Merge this device’s tasks with the account’s, or replace this device’s tasks with the account’s data?',
    [
      ['merge', { text: 'Merge' }],
      ['replace', { text: 'Use account data', style: 'destructive' }],
      ['signOut', { text: 'Sign out', style: 'cancel' }],
    ],
  );

const confirmReplace = () =>
  ask(
    'Delete this device’s data?',
    'All tasks and lists currently on this device will be deleted and replaced with the data from your account. This cannot be undone.',
    [
      ['signOut', { text: 'Cancel', style: 'cancel' }],
      ['replace', { text: 'Delete and use account data', style: 'destructive' }],
    ],
  );

const clearFilter = () => getStore()?.dispatch(setActiveFilter(null));

/** Empties the phone for the account's data, which arrives with the next pull. */
async function wipeForAccountData(): Promise<void> {
  const store = getStore();
  const daily = store?.getState().settings.dailyNotificationUuid;
  await clearLocalDataOnLogout({ reseedDefaults: false });
  await setInitialUploadCompleted();
  await cancelAllAlarms(daily);
  // Until the store shows the emptied database, what is written would belong to the data just deleted.
  if (store) await rehydrateFromDatabase(store);
  clearFilter();
}

/** Takes back from the account what an earlier upload of this phone may have brought there. */
async function deleteUploadedRows(): Promise<void> {
  const clientTimestamp = getCurrentDateTimeString();
  const deletes = (entityType: SyncChange['entityType'], rows: Array<{ id: string }>): SyncChange[] =>
    rows
      .filter(({ id }) => isUuidV4(id))
      .map(({ id }) => ({ entityType, entityId: id, operation: 'delete', payload: null, clientTimestamp }));
  const changes = [
    ...deletes('task', await getAllTasksForExport()),
    ...deletes('list', await getAllListsForExport()),
    ...deletes('schedule_option', await getAllScheduleOptionsForExport()),
  ];
  const meta = await getSyncMeta();
  // With a cursor the account's own rows are among these.
  if (!changes.length || !meta?.clientId || meta.lastSyncedCursor !== null) return;
  console.info('[App] pushing', changes.length, 'pre-replace deletes');
  await syncApi.push(meta.clientId, changes);
}

async function replaceLocalData(): Promise<void> {
  try {
    await deleteUploadedRows();
  } catch (error) {
    console.warn('[App] pre-replace server delete failed', error);
  }
  // Without a session nothing would come in place of what is deleted.
  if (await AuthManager.isAuthenticated()) await wipeForAccountData();
}

/** The phone's first lists, until the account's are here to take what lies in them. */
let broughtLists: string[] = [];

async function mergeLocalData(): Promise<void> {
  console.info('[App] merge branch: wiping seeded defaults before pull');
  broughtLists = await seededListIds();
  await deleteSeededDefaults();
  clearFilter();
}

const hideOverlay = () => getStore()?.dispatch(setInitialSyncOverlayVisible(false));

/** After a sync. True when a list of the phone went into the account's of the same name. */
export async function foldBroughtLists(): Promise<boolean> {
  if (!broughtLists.length || (await getSyncMeta())?.lastSyncedCursor === null) return false;
  const ids = broughtLists;
  broughtLists = [];
  return foldMergedLists(ids);
}

async function signOutKeepingData(): Promise<void> {
  // The service may have ended the session while the question stood.
  if (await AuthManager.isAuthenticated()) await getStore()?.dispatch(abandonSignIn()).unwrap();
  hideOverlay();
}

async function readAccountStatus(): Promise<{ hasExistingData: boolean } | null> {
  try {
    return await syncApi.getAccountStatus();
  } catch (error) {
    console.warn('[App] account-status failed', error);
    return null;
  }
}

/** Fails rather than answering "none" when the rows cannot be read: a no lets them be deleted. */
async function hasBookmarks(): Promise<boolean> {
  await whenWritesSettled();
  return (await getDb().run('SELECT id FROM bookmarks WHERE deletedAt IS NULL LIMIT 1')).rows.length > 0;
}

/** Whether the phone's and the account's data have never met: an upload that failed after a sync settles nothing anew. */
export async function isFirstMeeting(): Promise<boolean> {
  const meta = await getSyncMeta();
  return !!meta && !meta.initialUploadCompleted && meta.lastSyncedCursor === null;
}

/** Settles which data stays. False when the user signed out again instead. */
export async function settleFirstSignIn(): Promise<boolean> {
  const status = await readAccountStatus();
  if (!status?.hasExistingData) return true;
  // Only now: the user may have written something while the service was asked.
  if (!(await hasLocalUserData())) {
    // Bookmarks alone are no reason to ask, but none to delete them unasked either.
    if (await hasBookmarks()) await mergeLocalData();
    else {
      console.info('[App] server has data, local has only seeds — wiping seeds before pull');
      await wipeForAccountData();
    }
    return true;
  }
  try {
    let choice = await askWhatToKeep();
    if (choice === 'replace' && (await AuthManager.isAuthenticated())) choice = await confirmReplace();
    if (choice === 'signOut' || !(await AuthManager.isAuthenticated())) {
      await signOutKeepingData();
      return false;
    }
    await (choice === 'replace' ? replaceLocalData() : mergeLocalData());
  } catch (error) {
    console.warn('[App] collision prompt failed', error);
  }
  return true;
}
