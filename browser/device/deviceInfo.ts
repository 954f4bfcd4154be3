import { version } from '../../package.json';
import { requesterLabel } from '../../src/account/linkCodes';
import type { DeviceInfo } from '../../src/platform/system';

export function createDeviceInfo(): DeviceInfo {
  const { userAgent } = navigator;
  // The browser counts as the phone: its name is reported as the model, its version as that of the system.
  const model = requesterLabel(userAgent);
  // Web views of Android also have a "Version", which is always 4.
  const [, osVersion = '0'] = /(?:Chrome|Firefox)\/(\d+)/.exec(userAgent) ?? /Version\/(\d+)/.exec(userAgent) ?? [];
  return {
    appVersion: version,
    buildNumber: '1',
    bundleId: 'app.tolvo.web',
    osVersion,
    model,
    deviceName: async () => model,
  };
}
