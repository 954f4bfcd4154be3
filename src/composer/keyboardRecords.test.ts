import { expect, test } from 'vitest';
import { dragReleased, keyboardDragged, keyboardMoved, keyboardStarted } from './keyboardRecords';

test('a move is told by its frames, and its first ninety are kept', () => {
  let record = keyboardStarted({ target: 7, height: 300, live: 0, now: 1000, dockTag: 7, flapTag: 0 });
  expect(record).toMatchObject({ mine: true, pill: 'dock' });
  for (let frame = 1; frame <= 120; frame++)
    record = keyboardMoved(record, Math.min(300, frame * 3.04), 0, 1000 + frame * 8);
  expect(record).toMatchObject({ moves: 120, first: { height: 3.04, after: 8 }, last: 300, arrivedAfter: 99 * 8 });
  expect(record.maxStep).toBeCloseTo(3.04);
  expect(record.samples).toHaveLength(90);
  expect(record.samples[1]).toEqual([16, 6.1, 0]);
});

test('a field that is not there is not the composer’s', () => {
  const record = keyboardStarted({ target: 0, height: 0, live: 300, now: 0, dockTag: 0, flapTag: 0 });
  expect(record).toMatchObject({ mine: false, pill: null });
});

test('a drag keeps how far the keyboard was pulled', () => {
  const pulled = [300, 120, 180].reduce<ReturnType<typeof keyboardDragged> | null>(
    (record, height, index) => keyboardDragged(record, height, index * 10),
    null,
  );
  expect(dragReleased(pulled!, 180, 300, 50)).toMatchObject({
    events: 3,
    first: 300,
    lowest: 120,
    last: 180,
    lasted: 50,
  });
});
