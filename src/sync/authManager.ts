import { device } from '../platform/device';
import type { AuthUser } from './authSlice';

export interface SessionHints {
  clientType: 'mobile';
  deviceName?: string;
  appVersion?: string;
}

const MAX_DEVICE_NAME = 100;
const MAX_APP_VERSION = 40;

/** A development build on the same phone keeps its session apart from that of the released app. */
const entry = (name: string) => (device().info.bundleId.endsWith('.dev') ? `${name}.dev` : name);
const accessEntry = () => entry('tolvo_access_token');
const refreshEntry = () => entry('tolvo_refresh_token');
const userEntry = () => entry('tolvo_user');
const leavingEntry = () => entry('tolvo_leaving');

function tellWidgets(expired: boolean): void {
  // Widgets that miss this message find out at their next request whether the session has ended.
  device()
    .utils.setWidgetSessionExpired(expired)
    .catch(() => {});
}

/** Keeps the session's tokens and user in the device's keychain, so that they survive a restart. */
export const AuthManager = {
  async setTokens(accessToken: string, refreshToken: string): Promise<void> {
    // The refresh token first: once the new access token is used, the service no longer accepts the old refresh token.
    await device().keychain.set(refreshEntry(), refreshToken);
    await device().keychain.set(accessEntry(), accessToken);
    tellWidgets(false);
  },

  getAccessToken: (): Promise<string | null> => device().keychain.get(accessEntry()),
  getRefreshToken: (): Promise<string | null> => device().keychain.get(refreshEntry()),

  /** Notes that a sign-out is under way, until `clearTokens`. The note survives the end of the app. */
  noteLeaving(isLeaving: boolean): void {
    const { keychain } = device();
    const noted = isLeaving ? keychain.set(leavingEntry(), '1') : keychain.reset(leavingEntry());
    // Nobody waits for the note: it only matters if the app is closed in the middle of the sign-out.
    noted.catch((error) => console.warn('[auth] the sign-out was not noted', error));
  },

  isLeaving: async (): Promise<boolean> => !!(await device().keychain.get(leavingEntry())),

  async clearTokens(): Promise<void> {
    for (const name of [accessEntry(), refreshEntry(), userEntry(), leavingEntry()])
      await device().keychain.reset(name);
    tellWidgets(true);
  },

  setUser: (user: AuthUser): Promise<void> => device().keychain.set(userEntry(), JSON.stringify(user)),

  async getUser(): Promise<AuthUser | null> {
    const text = await device().keychain.get(userEntry());
    try {
      return text ? JSON.parse(text) : null;
    } catch {
      // Unreadable text counts as no profile. The next refresh of the account brings it again.
      return null;
    }
  },

  /** The user's id; empty when nobody is signed in, or when the profile has not been loaded yet. */
  accountId: async (): Promise<string> => (await AuthManager.getUser())?.id ?? '',

  isAuthenticated: async (): Promise<boolean> => !!(await AuthManager.getRefreshToken()),
};

async function readDeviceName(): Promise<string> {
  try {
    return await device().info.deviceName();
  } catch {
    return device().info.model;
  }
}

function readAppVersion(): string {
  try {
    const { appVersion, buildNumber } = device().info;
    return appVersion && buildNumber ? `${appVersion} (build ${buildNumber})` : appVersion;
  } catch {
    // The service also accepts a sign-in without the app's version.
    return '';
  }
}

/** Describes this device to the service in every sign-in and token refresh. */
export async function getSessionHints(): Promise<SessionHints> {
  const deviceName = (await readDeviceName())?.slice(0, MAX_DEVICE_NAME);
  const appVersion = readAppVersion()?.slice(0, MAX_APP_VERSION);
  return { clientType: 'mobile', ...(deviceName && { deviceName }), ...(appVersion && { appVersion }) };
}
