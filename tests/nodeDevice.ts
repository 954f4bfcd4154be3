import { AlarmList } from '../browser/device/alarmList';
import { queueAlerts } from '../browser/device/alertQueue';
import { Listeners } from '../browser/device/listeners';
import { createTelemetryStore } from '../browser/device/telemetryStore';
import type { Device } from '../src/platform/device';
import type { NotificationPermission } from '../src/platform/reminders';
import type { AlertButton, AlertRequest, LifecycleState, NetworkState } from '../src/platform/system';
import { MemoryFiles } from './memoryFiles';
import { MemoryPictures } from './memoryPictures';
import { memoryStorage } from './memoryStorage';
import { nodeSqlite } from './nodeSqlite';

/** What the device has been asked for so far, oldest first. */
function emptyRecords() {
  return {
    alerts: [] as AlertRequest[],
    haptics: [] as string[],
    sounds: [] as string[],
    announcements: [] as string[],
    openedLinks: [] as string[],
    openedDocuments: [] as string[],
    /** Names of the calls that have no other trace here, such as "refreshAppBadge". */
    calls: [] as string[],
    launchFailure: null as { title: string; message: string; retry(): void } | null,
  };
}

function createParts() {
  const seen = emptyRecords();
  const alarmList = new AlarmList(memoryStorage());
  const files = new MemoryFiles();
  const pictures = new MemoryPictures(files);
  const secrets = new Map<string, string>();
  const noted = (name: string) => async () => void seen.calls.push(name);

  const locale = { languageTags: ['en-GB'], uses24HourClock: true, timeZone: 'Europe/Vilnius' };
  let lifecycle: LifecycleState = 'active';
  let network: NetworkState = { connected: true, reachable: true };
  let permission: NotificationPermission = 'granted';
  let pushToken: string | null = null;
  let launchLink: string | null = null;
  let answerDialog: ((button: AlertButton | null) => void) | null = null;
  let openAlert: AlertRequest | null = null;
  const backHandlers = new Set<{ press(): boolean }>();
  let goBack = () => {};

  const lifecycleChanges = new Listeners<LifecycleState>();
  const networkChanges = new Listeners<NetworkState>();
  const links = new Listeners<string>();
  const arrivals = new Listeners<string>();
  const tokenChanges = new Listeners();
  const dayChanges = new Listeners();
  const remoteSync = new Listeners();

  const device: Device = {
    platform: 'android',
    sqlite: nodeSqlite(),
    utils: {
      ...files.calls,
      readClipboardMedia: async () => '[]',
      scheduleNotification: async (id, text, time, offsetSec) =>
        alarmList.set({ id, text, time, offsetSec }, Date.now()),
      removeNotification: async (id) => alarmList.remove(id),
      getPendingReminders: async () => {
        alarmList.takeRinging(new Date());
        return JSON.stringify(alarmList.pending().map(({ id, time, offsetSec }) => ({ id, time, offsetSec })));
      },
      scheduleDailyNotification: async (id, time) => alarmList.setDaily(id, time, new Date()),
      refreshDailyNotification: noted('refreshDailyNotification'),
      getNotificationPermission: async () => permission,
      requestNotificationPermission: async () => {
        seen.calls.push('requestNotificationPermission');
        if (permission === 'undetermined') permission = 'granted';
        return permission === 'granted';
      },
      onNotificationArrived: (callback) => arrivals.add(callback),
      setNotificationArrivalsHandled: async () => {},
      registerForRemotePush: async () => {},
      getDevicePushToken: async () => pushToken,
      onPushTokenRefreshed: (callback) => tokenChanges.add(callback),
      reloadWidgets: noted('reloadWidgets'),
      setWidgetSessionExpired: async () => {},
      refreshAppBadge: noted('refreshAppBadge'),
      setupTaskCarrier: async () => {},
    },
    telemetry: createTelemetryStore(memoryStorage()),
    events: {
      onDayChanged: (callback) => dayChanges.add(callback),
      onRemoteSyncSignal: (callback) => remoteSync.add(callback),
      setListenersSetup: () => {},
      getNoteEditorContract: () => 2,
    },
    alarms: {
      hasTaskReminders: () => true,
      getExactAlarmAccess: async () => 'granted',
      takeExactAlarmAsk: async () => false,
      openExactAlarmSettings: () => void seen.calls.push('openExactAlarmSettings'),
    },
    haptics: {
      play: (effect) => void seen.haptics.push(effect),
      playBeats: (effects) => void seen.haptics.push(...effects),
    },
    lifecycle: { current: () => lifecycle, onChange: (callback) => lifecycleChanges.add(callback) },
    keychain: {
      get: async (name) => secrets.get(name) ?? null,
      set: async (name, value) => void secrets.set(name, value),
      reset: async (name) => void secrets.delete(name),
    },
    info: {
      appVersion: '1.0',
      buildNumber: '1',
      bundleId: 'app.tolvo',
      osVersion: '16',
      model: 'Test phone',
      deviceName: async () => "Tester's phone",
    },
    locale: {
      languageTags: () => locale.languageTags,
      uses24HourClock: () => locale.uses24HourClock,
      timeZone: () => locale.timeZone,
      onTimeZoneChange: () => ({ remove: () => {} }),
    },
    alerts: queueAlerts((request, answer) => {
      seen.alerts.push(request);
      openAlert = request;
      answerDialog = answer;
    }),
    links: {
      initial: async () => launchLink,
      onLink: (callback) => links.add(callback),
      open: async (url) => void seen.openedLinks.push(url),
      openSettings: noted('openSettings'),
    },
    network: {
      onChange: (callback) => {
        callback(network);
        return networkChanges.add(callback);
      },
    },
    back: {
      onPress: (handler) => {
        const entry = { press: handler };
        backHandlers.add(entry);
        return { remove: () => void backHandlers.delete(entry) };
      },
      overlayChanged: () => {},
      followNavigation: ({ back }) => {
        goBack = back;
        return () => {};
      },
    },
    accessibility: {
      reducesMotion: () => false,
      onReduceMotionChange: () => ({ remove: () => {} }),
      announce: (text) => void seen.announcements.push(text),
    },
    errors: { setGlobalHandler: () => () => {}, onUnhandledRejection: () => {} },
    sounds: {
      setAmbientCategory: async () => {},
      load: async () => {},
      play: async (key) => void seen.sounds.push(key),
    },
    pictures,
    pickers: {
      pickPhoto: async () => ({ didCancel: true }),
      pickDocuments: async () => {
        throw Object.assign(new Error('Cancelled'), { code: 'OPERATION_CANCELED' });
      },
      keepLocalCopies: async () => [],
    },
    putFile: files.put,
    documents: { show: async ({ uri }) => void seen.openedDocuments.push(uri) },
    launchScreen: {
      hide: () => void seen.calls.push('hideLaunchScreen'),
      showFailure: (title, message, _retryLabel, retry) => {
        seen.launchFailure = { title, message, retry };
      },
    },
    serviceUrl: 'https://service.test/api/v1',
  };

  /** What the user, the system and the service do to the device. */
  const act = {
    /** Presses the open dialog's button of that text; null leaves the dialog without one. */
    answerAlert: (text: string | null) => {
      const button = openAlert?.buttons?.find((candidate) => candidate.text === text) ?? null;
      if (!openAlert || (text !== null && !button)) throw new Error(`No dialog offers "${text}"`);
      openAlert = null;
      answerDialog?.(button);
    },
    setLocale: (changes: Partial<typeof locale>) => void Object.assign(locale, changes),
    setLifecycle: (state: LifecycleState) => {
      lifecycle = state;
      lifecycleChanges.tell(state);
    },
    setNetwork: (state: NetworkState) => {
      network = state;
      networkChanges.tell(state);
    },
    setNotificationPermission: (state: NotificationPermission) => {
      permission = state;
    },
    setPushToken: (token: string | null) => {
      pushToken = token;
      tokenChanges.tell();
    },
    setLaunchLink: (link: string | null) => {
      launchLink = link;
    },
    followLink: (link: string) => links.tell(link),
    receivePush: (push: { id: string; title: string; body: string; data: unknown }) =>
      arrivals.tell(JSON.stringify(push)),
    pressBack: () => {
      if (![...backHandlers].reverse().some((handler) => handler.press())) goBack();
    },
    changeDay: () => dayChanges.tell(),
    signalRemoteSync: () => remoteSync.tell(),
  };
  return { device, seen, act, alarmList, files, pictures, secrets };
}

type Overrides = { [Capability in keyof Device]?: Device[Capability] | Partial<NonNullable<Device[Capability]>> };

export type NodeDevice = Device & Omit<ReturnType<typeof createParts>, 'device'>;

/**
 * A phone in memory. `alarmList`, `files`, `secrets` and `seen` tell what the app did with it, `act` does what happens to
 * it. An override of a capability needs only the calls that differ.
 */
export function nodeDevice(overrides: Overrides = {}): NodeDevice {
  const { device, ...test } = createParts();
  const merged = Object.entries(overrides).map(([capability, given]) => {
    const standard = device[capability as keyof Device];
    const isPartial = given && typeof given === 'object' && standard && typeof standard === 'object';
    return [capability, isPartial ? { ...standard, ...given } : given];
  });
  return { ...device, ...Object.fromEntries(merged), ...test };
}
