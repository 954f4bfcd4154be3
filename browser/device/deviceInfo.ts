import { version } from '../../package.json';
import type { DeviceInfo } from '../../src/platform/system';

const BROWSERS: Array<[name: string, mark: RegExp]> = [
  ['Edge', /Edg\/(\d+)/],
  ['Firefox', /Firefox\/(\d+)/],
  ['Chrome', /Chrome\/(\d+)/],
  ['Safari', /Version\/(\d+).*Safari/],
];
const SYSTEMS: Array<[name: string, mark: RegExp]> = [
  ['Android', /Android/],
  ['iOS', /iPhone|iPad/],
  ['Windows', /Windows/],
  ['macOS', /Mac OS/],
  ['Linux', /Linux/],
];

/** The browser counts as the phone: its name is reported as the model, its version as that of the system. */
function describeBrowser(userAgent: string): { model: string; osVersion: string } {
  const [browser, browserMark] = BROWSERS.find(([, mark]) => mark.test(userAgent)) ?? ['Browser', /$^/];
  const [system] = SYSTEMS.find(([, mark]) => mark.test(userAgent)) ?? [];
  return {
    model: system ? `${browser} on ${system}` : browser,
    osVersion: browserMark.exec(userAgent)?.[1] ?? '0',
  };
}

export function createDeviceInfo(): DeviceInfo {
  const { model, osVersion } = describeBrowser(navigator.userAgent);
  return {
    appVersion: version,
    buildNumber: '1',
    bundleId: 'app.tolvo.web',
    osVersion,
    model,
    deviceName: async () => model,
  };
}
