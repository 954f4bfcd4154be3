import { makeMutable } from 'react-native-reanimated';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import {
  keyboardInPlaceSV,
  keyboardReleasedSV,
  RELEASED_FALLING,
  RELEASED_LANDED,
  RELEASED_NONE,
  releaseKeyboard,
} from '../composer/keyboardMotion';
import { composerInputTagSV, liveKeyboardHeightSV } from '../ui/uiSharedValues';
import { keyboardMotionHandlers } from './useKeyboardFollowing';

const keyboard = keyboardMotionHandlers(makeMutable(1)) as Required<ReturnType<typeof keyboardMotionHandlers>>;
const wait = (ms: number) => vi.advanceTimersByTimeAsync(ms);
const COMPOSER = 7;
const start = (height: number, target = COMPOSER) => keyboard.onStart({ height, duration: 250, target });

beforeEach(async () => {
  vi.useFakeTimers();
  composerInputTagSV.set(COMPOSER);
  start(300);
  keyboard.onMove({ height: 300 });
  keyboard.onEnd({ height: 300 });
  await wait(50);
});
afterEach(() => void vi.useRealTimers());

test.each([
  { first: "the keyboard's own move", ownEnd: 100, meanwhile: RELEASED_FALLING },
  { first: "the app's fall", ownEnd: 400, meanwhile: RELEASED_LANDED },
])('a released keyboard falls by itself, and $first ends first', async ({ ownEnd, meanwhile }) => {
  releaseKeyboard(() => start(0));
  await wait(50);
  const height = liveKeyboardHeightSV.get();
  expect(height).toBeLessThan(290);
  keyboard.onMove({ height: 295 });
  expect(liveKeyboardHeightSV.get()).toBe(height);

  await wait(ownEnd - 60);
  expect(keyboardReleasedSV.get()).toBe(meanwhile);
  keyboard.onEnd({ height: 0 });
  await wait(400);
  expect([liveKeyboardHeightSV.get(), keyboardReleasedSV.get(), keyboardInPlaceSV.get()]).toEqual([
    0,
    RELEASED_NONE,
    0,
  ]);
});

test.each([
  { after: 50, keyboard: 'the same one, announced again', state: RELEASED_FALLING },
  { after: 51, keyboard: 'a new one, which is followed', state: RELEASED_NONE },
])('a keyboard that starts $after ms after a release is $keyboard', async ({ after, state }) => {
  releaseKeyboard(() => {});
  await wait(after);
  start(300);
  expect(keyboardReleasedSV.get()).toBe(state);
  await wait(400);
  expect(liveKeyboardHeightSV.get() > 0).toBe(state === RELEASED_NONE);
  keyboard.onEnd({ height: 300 });
});

test("the home screen follows no keyboard of another screen's field", () => {
  const OTHER = COMPOSER + 1;
  start(300, OTHER);
  keyboard.onEnd({ height: 300 });
  expect(liveKeyboardHeightSV.get()).toBe(0);
  start(300, OTHER);
  keyboard.onMove({ height: 200 });
  expect(liveKeyboardHeightSV.get()).toBe(0);
});
