import { afterEach, beforeEach, expect, test } from 'vitest';
import {
  keyboardHeightSV,
  keyboardInteractiveSV,
  keyboardSettledHeightSV,
  liveKeyboardHeightSV,
} from '../ui/uiSharedValues';
import { beginKeyboardDrag, followKeyboardDrag, holdKeyboardDragNode, releaseKeyboardDrag } from './keyboardDrag';

const ON_THE_GRABBER = { lineY: 500, landingLimit: 505, landingY: 490, activationY: 495 };

let sent: unknown[][];
let letGo: () => void;

beforeEach(() => {
  sent = [];
  const note =
    (command: string) =>
    (...args: unknown[]) =>
      void sent.push([command, ...args]);
  letGo = holdKeyboardDragNode({ current: { begin: note('begin'), moveTo: note('moveTo'), release: note('release') } });
  keyboardHeightSV.set(300);
  liveKeyboardHeightSV.set(300);
  keyboardSettledHeightSV.set(300);
  keyboardInteractiveSV.set(0);
});
afterEach(() => {
  releaseKeyboardDrag(false);
  letGo();
});

test('the keyboard follows the finger from the grabber down, and never above its rest', () => {
  beginKeyboardDrag(ON_THE_GRABBER);
  for (const y of [480, 500, 530]) followKeyboardDrag(y);
  releaseKeyboardDrag(true, 900);
  releaseKeyboardDrag(true, 900);
  expect(sent).toEqual([['begin'], ['moveTo', 0], ['moveTo', 0], ['moveTo', 30], ['release', true, 900]]);
});

test('caught on its way back it does not jump up', () => {
  liveKeyboardHeightSV.set(260);
  keyboardSettledHeightSV.set(-1);
  keyboardInteractiveSV.set(1);
  beginKeyboardDrag({ ...ON_THE_GRABBER, activationY: 520 });
  followKeyboardDrag(525);
  releaseKeyboardDrag(false, Number.NaN);
  expect(sent).toEqual([['begin'], ['moveTo', 45], ['release', false, 0]]);
});

test.each([
  { why: 'the finger landed below the grabber', arrange: () => {}, landingY: 510 },
  { why: 'it is in a move of its own', arrange: () => keyboardSettledHeightSV.set(-1), landingY: 490 },
  { why: 'no view moves it', arrange: () => letGo(), landingY: 490 },
])('nothing moves the keyboard when $why', ({ arrange, landingY }) => {
  arrange();
  beginKeyboardDrag({ ...ON_THE_GRABBER, landingY });
  followKeyboardDrag(600);
  releaseKeyboardDrag(true, 0);
  expect(sent).toEqual([]);
});
