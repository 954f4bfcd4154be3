import { expect, test } from 'vitest';
import { nightAmount, panelFit, skyWeather, skyWheel, statusBarNight, weatherLayerAmount } from './daySkyModel';

test.each([
  { clock: 0, night: 0, still: 0 },
  { clock: 0.1, night: 0, still: 0.2 },
  { clock: 0.25, night: 0.5, still: 0.5 },
  { clock: 0.4, night: 1, still: 0.8 },
  { clock: 1.5, night: 1, still: 1 },
  { clock: 2, night: 0, still: 0 },
])('at $clock it is night by $night', ({ clock, night, still }) => {
  expect(nightAmount(clock, false)).toBeCloseTo(night);
  expect(nightAmount(clock, true)).toBeCloseTo(still);
});

test('the status bar does not flicker at dusk', () => {
  expect([0.59, 0.6].map((night) => statusBarNight(night, false))).toEqual([false, true]);
  expect([0.41, 0.4].map((night) => statusBarNight(night, true))).toEqual([true, false]);
});

test('after the last weather the first comes again', () => {
  expect(weatherLayerAmount(3, 0)).toBe(1);
  expect([weatherLayerAmount(2.5, 0), weatherLayerAmount(2.5, 2), weatherLayerAmount(0.5, 2)]).toEqual([0.5, 0.5, 0]);
});

const room = { top: 0, roomTop: 24, height: 244, minScale: 44 / 60 };
test.each([
  { where: 'in a tall room', roomBottom: 500, fit: { y: 140, scale: 1, shift: 0 } },
  { where: 'with little sky', roomBottom: 330, fit: { y: 72, scale: 1, shift: 17 } },
  { where: 'in a room that is too low', roomBottom: 280, fit: { y: 72, scale: 196 / 244, shift: 42 } },
  { where: 'in a tiny room', roomBottom: 200, fit: { y: 200 - 12 - (244 * 44) / 60, scale: 44 / 60 } },
  { where: 'that would stand out over the screen', roomBottom: 146, fit: { y: 12, scale: 0.5 } },
])('a panel $where', ({ roomBottom, fit }) => {
  const placed = panelFit({ ...room, roomBottom });
  for (const [name, value] of Object.entries(fit)) expect(placed[name as keyof typeof placed]).toBeCloseTo(value);
});

test('no sun and no weather without a sky for them', () => {
  for (const sky of [{ width: 0, horizon: 100 }, { width: 390 }, { width: 390, horizon: 39 }]) {
    const none = { top: 0, size: 40, horizon: undefined, ...sky };
    expect([skyWheel(none), skyWeather(none)]).toEqual([null, null]);
  }
});
