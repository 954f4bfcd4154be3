import { expect, test } from 'vitest';
import { noteImageRect, parseImageBoxes, visibleBand } from './mediaFrames';
import { caretScrollTarget } from './noteCaret';

const frame = (id: string, y = 100, more = {}) => ({ id, x: 20, y, width: 200, height: 100, ...more });

test('the tapped picture keeps its place among the others, with its newest frame', () => {
  const frames = [frame('a'), frame('b', 300, { radius: 10 }), frame('a', 900), frame('c', 0, { width: 0 })];
  const boxes = parseImageBoxes(JSON.stringify(frames), frame('b', 310));
  expect([...boxes].map(([id, { y, radius }]) => [id, y, radius])).toEqual([
    ['a', 100, 0],
    ['b', 310, 10],
  ]);
  expect([...parseImageBoxes('{', frame('x')).keys()]).toEqual(['x']);
});

test.each([
  { at: 'in sight', scrolled: 0, isSeen: true },
  { at: 'just under the header', scrolled: 136, isSeen: false },
  { at: 'partly under it', scrolled: 135, isSeen: true },
  { at: 'under the keyboard', scrolled: -336, isSeen: false },
])('a picture flies back to its place when that is $at: $isSeen', ({ scrolled, isSeen }) => {
  const band = visibleBand({ viewportY: 0, viewportHeight: 844, windowHeight: 844, bottomCover: 408 });
  const box = { ...frame('a'), radius: 0 };
  expect(noteImageRect(box, scrolled, band)).toBe(isSeen ? box : null);
});

const place = {
  ...{ bodyTop: 100, caretY: 0, caretHeight: 0, scrollOffset: 0, viewHeight: 844 },
  ...{ keyboardHeight: 320, barHeight: 64, topInset: 0 },
};
test.each([
  { caret: 'in sight', change: {}, target: null },
  { caret: 'behind the format bar', change: { caretY: 400 }, target: 76 },
  { caret: 'under the header', change: { scrollOffset: 200 }, target: 28 },
  { caret: 'anywhere without a keyboard', change: { caretY: 900, keyboardHeight: 0 }, target: null },
])('a caret $caret scrolls the note to $target', ({ change, target }) => {
  expect(caretScrollTarget({ ...place, ...change })).toBe(target);
});
