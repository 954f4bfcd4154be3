import { device } from '../platform/device';

export interface BatchContext {
  app: { version: string; bundleId: string; build: string };
  device: { os: 'android'; osVersion: string; model: string; locale: string };
}

let context: BatchContext | null = null;

/** The facts about the app and the device that are sent with every batch of diagnostics, collected once per process. */
export function getBatchContext(): BatchContext {
  if (!context) {
    const { info, locale } = device();
    context = {
      app: { version: info.appVersion, bundleId: info.bundleId, build: info.buildNumber },
      device: {
        os: 'android',
        osVersion: String(info.osVersion),
        model: info.model,
        locale: locale.languageTags()[0] || 'en',
      },
    };
  }
  return context;
}

export function getSessionStartArgs(): { appVersion: string; osVersion: string; deviceModel: string } {
  const { app, device: phone } = getBatchContext();
  return { appVersion: app.version, osVersion: phone.osVersion, deviceModel: phone.model };
}
