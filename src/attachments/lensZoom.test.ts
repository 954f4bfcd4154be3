import { expect, test } from 'vitest';
import type { CameraDevice } from '../platform/camera';
import {
  clampZoom,
  type LensFacts,
  lensFacts,
  selectedStop,
  stopArrived,
  zoomLabel,
  zoomRamp,
  zoomSpoken,
  zoomStops,
} from './lensZoom';

const facts = (given: Partial<LensFacts>): LensFacts => ({
  ...{ id: 'back', minZoom: 1, maxZoom: 16, switchFactors: [], hasUltraWide: true, mainMegapixels: 48 },
  ...given,
});

test.each([
  { camera: 'three lenses', given: { switchFactors: [2, 6] }, base: 2, raws: [1, 2, 4, 6] },
  {
    camera: 'lenses out of order, one unreadable',
    given: { switchFactors: [6, Number.NaN, 2] },
    base: 2,
    raws: [1, 2, 4, 6],
  },
  { camera: 'an ultra-wide below 1', given: { minZoom: 0.6, maxZoom: 10 }, base: 1, raws: [0.6, 1, 2] },
  { camera: 'one small lens', given: { maxZoom: 8, hasUltraWide: false, mainMegapixels: 12 }, base: 1, raws: [1] },
  { camera: 'a telephoto near the crop', given: { switchFactors: [2, 4.4] }, base: 2, raws: [1, 2, 4.4] },
  { camera: 'a telephoto just far enough from it', given: { switchFactors: [2, 5] }, base: 2, raws: [1, 2, 4, 5] },
  { camera: 'little zoom', given: { maxZoom: 3, switchFactors: [2, 6] }, base: 2, raws: [1, 2] },
])('the stops of a camera with $camera', ({ given, base, raws }) => {
  const stops = zoomStops(facts(given));

  expect(stops).toMatchObject({ base, mainIndex: raws.indexOf(base), zoomable: true });
  expect(stops.stops).toEqual(raws.map((raw) => ({ raw, display: raw / base })));
});

test('a camera that fails whatever it is asked still has its 1×', () => {
  const broken = new Proxy({} as CameraDevice, {
    get: () => {
      throw new Error('gone');
    },
  });

  const read = lensFacts(broken);

  expect(read).toEqual({ id: '', minZoom: 1, maxZoom: 1, switchFactors: [], hasUltraWide: false, mainMegapixels: 0 });
  expect(zoomStops(read)).toMatchObject({ stops: [{ raw: 1, display: 1 }], zoomable: false });
  expect(zoomStops(lensFacts(null))).toMatchObject({ stops: [], base: 1 });
});

test('the main lens tells the megapixels, not the one with the most', () => {
  const lens = (type: string, width: number, height: number) => ({ type, resolutions: () => [{ width, height }] });
  const device = { id: 'back', lenses: [lens('telephoto', 9000, 9000), lens('wide-angle', 4000, 3000)] };

  expect(lensFacts(device as unknown as CameraDevice)).toMatchObject({ mainMegapixels: 12, hasUltraWide: false });
});

const STOPS = [0.5, 1, 2].map((display) => ({ raw: display, display }));

test.each([
  [0.4, 0],
  [0.96, 1],
  [1.9, 1],
  [2, 2],
  [7, 2],
])('at %d the highlight stands on stop %i', (zoom, index) => {
  expect(selectedStop(STOPS, zoom)).toBe(index);
});

test.each([
  [1.5, 2.1, true],
  [2.1, 2.4, false],
  [2.4, 2, true],
  // Both zooms are shown as 2×, so the shown zoom has not moved.
  [1.96, 2.04, false],
  [0.6, 3, true],
])('a pinch from %d to %d arrives at a stop: %s', (from, to, arrived) => {
  expect(stopArrived(from, to, STOPS)).toBe(arrived);
});

test.each([
  [0.5, '.5×', '0.5'],
  [1, '1×', '1'],
  [2.44, '2.4×', '2.4'],
  [12.4, '12×', '12'],
  [Number.NaN, '1×', '1'],
])('a zoom of %d reads %s', (zoom, label, spoken) => {
  expect([zoomLabel(zoom, true), zoomSpoken(zoom)]).toEqual([label, spoken]);
});

test.each([
  ['android', 1, 2, 250],
  ['ios', 1, 2, 4],
  ['ios', 2, 1.9, 1],
  ['ios', 0, 2, 4],
])('on %s the camera moves from %d to %d by %d', (platform, from, to, ramp) => {
  expect(zoomRamp(platform, from, to)).toBe(ramp);
});

test('a zoom stays within what the camera can do, also when that is unknown', () => {
  expect(clampZoom(9, 1, 4)).toBe(4);
  expect(clampZoom(Number.NaN, 2, 4)).toBe(2);
  expect(clampZoom(3, 2, 1)).toBe(2);
  expect(clampZoom(3, Number.NaN, Number.NaN)).toBe(1);
});
