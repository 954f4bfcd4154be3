import { expect, test } from 'vitest';
import { copyGone, dotSlots, dotsWidth, labelRuns, runOffset, secondaryShown, wormSpan } from './deckModel';
import { pageAt, pageShown } from './pageMath';

test.each([
  { item: 'the first word, paging on', offset: 0.32, order: 0, gone: 1 },
  { item: 'the last item, about to leave', offset: 0.28, order: 4, gone: 0 },
  { item: 'the last item', offset: 0.6, order: 4, gone: 1 },
  { item: 'the last item, paging back', offset: -0.32, order: 4, gone: 1 },
  { item: 'the first word, paging back', offset: -0.28, order: 0, gone: 0 },
])('$item has gone by $gone at $offset', ({ offset, order, gone }) => {
  expect(copyGone(offset, order, 5, false)).toBeCloseTo(gone);
});

test('all copy of a page has left by the same point, however much there is', () => {
  for (const count of [1, 2, 8, 12])
    for (let order = 0; order < count; order++) expect(copyGone(0.6, order, count, false)).toBeCloseTo(1);
});

test('the dots keep their room while two of them trade their width', () => {
  expect(dotSlots(1, 3)).toEqual([
    { x: 0, w: 7 },
    { x: 14, w: 32 },
    { x: 53, w: 7 },
  ]);
  for (const position of [0, 0.3, 1, 1.5, 2]) {
    const last = dotSlots(position, 3)[2];
    expect(last.x + last.w).toBeCloseTo(dotsWidth(3));
  }
});

test.each([
  { place: 'on a page whose story is half told', position: 1, fills: [1, 0.5, 1], still: false, span: [14, 33.5] },
  { place: 'between two pages', position: 0.5, fills: [1, 0, 1], still: false, span: [3.6, 31.6] },
  { place: 'between two pages, with less motion', position: 0.5, fills: [1, 0, 1], still: true, span: [13.25, 26.5] },
])('the indicator $place', ({ position, fills, still, span }) => {
  const { left, right } = wormSpan(position, fills, 3, still);
  expect([left, right]).toEqual(span.map((edge) => expect.closeTo(edge, 1)));
});

test('a label stays while its neighbours say the same', () => {
  const runs = labelRuns(['Continue', 'Continue', "Let's go"]);
  expect(runs.map(({ from, to }) => [from, to])).toEqual([
    [0, 1],
    [2, 2],
  ]);
  expect([0, 0.5, 1, 1.5].map((position) => runOffset(position, 0, 1))).toEqual([0, 0, 0, 0.5]);
  expect([0.35, 1].map(secondaryShown)).toEqual([0, 1]);
});

test('before the first layout only the first page counts as shown', () => {
  expect([0, 1, 2].map((page) => pageShown(500, 0, page))).toEqual([1, 0, 0]);
  expect([0, 194, 195, 2000].map((offset) => pageAt(offset, 390, 3))).toEqual([0, 0, 1, 2]);
});
