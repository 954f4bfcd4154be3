import { bindAttachmentFetcher } from '../src/attachments/attachmentFetcher';
import { bindAttachmentUploader, sendAllUploads } from '../src/attachments/attachmentUploader';
import { finishDeletions, followSync } from '../src/attachments/deletedAttachments';
import { countUnsyncedChanges } from '../src/db/changeLog';
import { getDb } from '../src/db/connection';
import { whenWritesSettled } from '../src/db/queue';
import { initI18n } from '../src/i18n/i18n';
import { sendAllNoteUploads } from '../src/notes/noteUploads';
import {
  receiveFeedEntry,
  receiveNotification,
  refetchNotifications,
  refetchNotificationsSince,
} from '../src/notifications/notificationFeed';
import { clearUnseenState, refetchUnseen } from '../src/notifications/unseenItems';
import { provideDevice } from '../src/platform/device';
import { attachmentsSeam } from '../src/seams/attachments';
import { notesSeam } from '../src/seams/notes';
import { notificationsSeam } from '../src/seams/notifications';
import { sharingSeam } from '../src/seams/sharing';
import { syncSeam } from '../src/seams/sync';
import { finishListPrefs, noteLocalListPrefWrite } from '../src/sharing/listPrefsSync';
import { forceFullRepull, refetchChangedSharing, refetchSharingState } from '../src/sharing/sharingState';
import { getStore } from '../src/store/access';
import { initializeAuth, loginUser, registerUser } from '../src/sync/account';
import { endSessionLocally } from '../src/sync/endedSession';
import { handleSynced, pullIntoStore, syncAndRehydrate } from '../src/sync/foregroundPass';
import { onSessionRefused } from '../src/sync/sessionEvents';
import { cancelPendingPush, onSynced, schedulePush, syncNow } from '../src/sync/syncEngine';
import { WebSocketClient } from '../src/sync/webSocketClient';
import type { NodeDevice } from './nodeDevice';
import { openTestApp, startTestApp } from './testApp';
import * as files from './userFiles';

/** What the root of the app joins and listens to. */
function followAccount(): void {
  bindAttachmentUploader(getStore()!);
  bindAttachmentFetcher(getStore()!);
  attachmentsSeam.join({ ...attachmentsSeam.call, followSync, finishDeletions });
  sharingSeam.join({
    ...sharingSeam.call,
    refetchSharingState,
    refetchChangedSharing,
    forceFullRepull,
    noteLocalListPrefWrite,
    finishListPrefs,
  });
  notificationsSeam.join({
    ...notificationsSeam.call,
    refetchNotifications,
    refetchNotificationsSince,
    receiveNotification,
    receiveFeedEntry,
    refetchUnseen,
    clearUnseenState,
  });
  notesSeam.join({
    ...notesSeam.call,
    loadMerge: async () => (await import('../src/notes/storedState')).mergeBodies,
    loadOwnFiles: async () => (await import('../src/notes/ownFiles')).giveOwnFiles,
  });
  syncSeam.join({ ...syncSeam.call, schedulePush });
  onSessionRefused(() => endSessionLocally({ tokensMustClear: true }));
  onSynced(handleSynced);
}

/**
 * A phone on which the app can be killed at any moment and started again; each start needs this file imported anew. A
 * user who was signed in is so again, and the first pass runs by itself.
 */
export async function startSyncedPhone(device: NodeDevice) {
  initI18n('en');
  const store = await startTestApp(device);
  followAccount();
  if ((await store.dispatch(initializeAuth()).unwrap()).isAuthenticated) void syncAndRehydrate();
  return {
    store,
    syncAndRehydrate,
    async signIn(name: string, password: string) {
      await store.dispatch(loginUser({ email: `${name}@example.com`, password })).unwrap();
      void syncAndRehydrate();
    },
    async rows(sql: string) {
      await whenWritesSettled();
      return (await getDb().run(sql)).rows.map((row) => ({ ...row }));
    },
    /** Nothing of this start reaches the phone any more. */
    kill() {
      cancelPendingPush();
      getDb().close();
    },
  };
}

export type StartedPhone = Awaited<ReturnType<typeof startSyncedPhone>>;

/**
 * A phone whose app syncs as it does for a user: a push follows each edit, a pull each word from the service. The app's
 * modules hold one phone, so a test that needs several imports this file anew for each (`vi.resetModules`).
 */
export async function openSyncedPhone(serviceUrl: string) {
  initI18n('en');
  const app = await openTestApp();
  provideDevice({ ...app.device, serviceUrl });
  followAccount();

  const startSyncing = async () => {
    const firstPass = syncAndRehydrate();
    // It hears of what happens meanwhile.
    WebSocketClient.start();
    await firstPass;
  };
  return {
    ...app,
    syncNow,
    pullIntoStore,
    async signUp(name: string, password: string) {
      await app.dispatch(registerUser({ email: `${name}@example.com`, password, username: name })).unwrap();
      await startSyncing();
    },
    async signIn(name: string, password: string) {
      await app.dispatch(loginUser({ email: `${name}@example.com`, password })).unwrap();
      await startSyncing();
    },
    files,
    use: (work: () => Promise<void>) => work(),
    /** As a sign-out does, and then shows what there is. */
    async sendFiles() {
      await finishDeletions();
      await sendAllUploads();
      await sendAllNoteUploads();
      await pullIntoStore();
    },
    async unsent() {
      await whenWritesSettled();
      return countUnsyncedChanges();
    },
    async rows(sql: string) {
      await whenWritesSettled();
      return (await getDb().run(sql)).rows.map((row) => ({ ...row }));
    },
    stop() {
      cancelPendingPush();
      WebSocketClient.stop();
    },
  };
}

export type SyncedPhone = Awaited<ReturnType<typeof openSyncedPhone>>;
