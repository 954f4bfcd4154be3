import { getSyncMeta } from '../db/syncMeta';
import { device } from '../platform/device';
import { registerDevice, unregisterDevice } from './accountApi';
import { statusOf } from './apiError';
import { AuthManager } from './authManager';
import { isEmailGated } from './emailGate';

/** Keychain entry for the id under which the service sends pushes to this device. Every build uses the same name. */
const DEVICE_ID_ENTRY = 'tolvo_push_device_id';

async function readPushToken(): Promise<string | null> {
  try {
    await device().utils.registerForRemotePush();
    return await device().utils.getDevicePushToken();
  } catch (error) {
    console.info('[PushManager] could not get push token:', (error as Error)?.message);
    return null;
  }
}

async function readClientId(): Promise<string | undefined> {
  try {
    return (await getSyncMeta())?.clientId;
  } catch (error) {
    console.warn('[PushManager] could not read clientId from sync_meta', error);
    return undefined;
  }
}

/** Tells the service where to send push messages for the signed-in user. */
export async function registerPushToken(): Promise<void> {
  if (!(await AuthManager.isAuthenticated()) || isEmailGated()) return;
  const token = await readPushToken();
  if (!token) return;
  const { bundleId } = device().info;
  const clientId = await readClientId();
  try {
    const { id } = await registerDevice({ token, platform: 'android', bundleId, clientId, name: 'Android' });
    await device().keychain.set(DEVICE_ID_ENTRY, id);
  } catch (error) {
    console.warn('[PushManager] backend registration failed', error);
  }
}

export async function unregisterPushToken(): Promise<void> {
  try {
    const id = await device().keychain.get(DEVICE_ID_ENTRY);
    if (!id) return;
    try {
      await unregisterDevice(id);
    } catch (error) {
      if (statusOf(error) !== 404) throw error;
    }
    await device().keychain.reset(DEVICE_ID_ENTRY);
  } catch (error) {
    console.warn('[PushManager] unregister failed', error);
  }
}

export function subscribePushTokenRefresh(): () => void {
  const subscription = device().utils.onPushTokenRefreshed?.(() => {
    registerPushToken().catch((error) => console.warn('[PushManager] re-register on token refresh failed', error));
  });
  return () => subscription?.remove();
}
