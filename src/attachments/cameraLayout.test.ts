import { expect, test } from 'vitest';
import { cameraLayout, lensPillWidth, trayContentWidth, trayTileBox } from './cameraLayout';

test.each([
  { phone: 'that records videos', modes: true, trayTop: 668, lensPillTop: 616 },
  { phone: 'that only takes photos', modes: false, trayTop: 696, lensPillTop: 644 },
])('the controls of a phone $phone stand above one another', ({ modes, trayTop, lensPillTop }) => {
  const { frame, ...tops } = cameraLayout(400, 900, { top: 40, bottom: 20 }, { modes });
  expect(tops).toEqual({ shutterTop: 772, modeRowTop: 744, trayTop, lensPillTop, topRowTop: 56 });
  expect(frame).toMatchObject({ left: 0, top: 40, width: 400, radius: 0 });
  expect(frame.height).toBeCloseTo(711.11);
});

test.each([
  { window: 'wide', size: [800, 600], insets: 0, frame: { left: 231.25, width: 337.5, height: 600, radius: 22 } },
  { window: 'hidden', size: [400, 50], insets: 40, frame: { left: 200, width: 0, height: 0, radius: 22 } },
])('the picture in a $window window', ({ size: [width, height], insets, frame }) => {
  expect(cameraLayout(width, height, { top: insets, bottom: insets }).frame).toMatchObject(frame);
});

test('rows without anything in them have no width', () => {
  expect([0, 1, 3].map(lensPillWidth)).toEqual([0, 44, 120]);
  expect([0, 1, 3].map(trayContentWidth)).toEqual([0, 84, 204]);
});

test.each([
  { tile: 'none', index: -1, scrollX: 0, x: null },
  { tile: 'in view', index: 1, scrollX: 0, x: 76 },
  { tile: 'partly scrolled away', index: 0, scrollX: 67, x: -51 },
  { tile: 'wholly scrolled away', index: 0, scrollX: 68, x: null },
  { tile: 'beginning where the screen ends', index: 1, scrollX: 0, viewportWidth: 76, x: null },
])('the place of a tile: $tile', ({ index, scrollX, viewportWidth = 400, x }) => {
  const box = trayTileBox({ index, scrollX, trayTop: 668, viewportWidth });
  expect(box).toEqual(x === null ? null : { x, y: 676, width: 52, height: 52, radius: 10 });
});
