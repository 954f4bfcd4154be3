import { beforeEach, expect, test, vi } from 'vitest';
import type { Device } from '../platform/device';
import type { TolvoStore } from '../store/state';

const settings = { hapticsEnabled: true };
const store = { getState: () => ({ settings }) } as unknown as TolvoStore;

beforeEach(() => {
  vi.resetModules();
  settings.hapticsEnabled = true;
});

async function hapticsOn(platform: string) {
  const native = { play: vi.fn(), playBeats: vi.fn() };
  const system = {
    play: vi.fn(),
    playPattern: vi.fn(),
    preload: vi.fn(() => Promise.reject(new Error('no patterns'))),
  };
  const device = { platform, haptics: native, hapticPresets: system } as unknown as Device;
  const { provideDevice } = await import('../platform/device');
  const { provideStore } = await import('../store/access');
  provideDevice(device);
  provideStore(store, store);
  return { native, system, haptics: await import('./haptics') };
}

test('a phone plays single effects and whole patterns through its module', async () => {
  const { native, system, haptics } = await hapticsOn('android');
  haptics.hapticImpact('firm');
  haptics.hapticNotification();
  haptics.hapticSelection();
  haptics.hapticPreset('chime');
  haptics.hapticPreset('fanfare');
  haptics.preloadHaptics(['chime']);
  expect(native.play.mock.calls).toEqual([['light'], ['success'], ['selection']]);
  expect(native.playBeats.mock.calls).toEqual([
    [
      ['light', 'medium'],
      [0, 180],
    ],
  ]);
  expect(system.preload).not.toHaveBeenCalled();

  settings.hapticsEnabled = false;
  haptics.hapticImpact('heavy');
  haptics.hapticPreset('chime');
  expect(native.play).toHaveBeenCalledTimes(3);
  expect(native.playBeats).toHaveBeenCalledTimes(1);
});

test('without the module the system plays its own', async () => {
  const { native, system, haptics } = await hapticsOn('web');
  haptics.hapticImpact('heavy');
  haptics.hapticPreset('triumph');
  haptics.preloadHaptics(['triumph']);
  expect(system.play).toHaveBeenCalledWith('heavy');
  expect(system.playPattern).toHaveBeenCalledWith('triumph');
  expect(system.preload).toHaveBeenCalledWith(['triumph']);
  expect(native.play).not.toHaveBeenCalled();
});
