import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { DayListModel, RowFragment } from './rowModel';
import { RowStage } from './rowStage';

let serial = 0;
const task = (id: string, fields: Partial<RowFragment> = {}): RowFragment => ({
  id,
  k: 'task',
  t: id,
  a: id,
  dr: 1,
  r: ++serial,
  ...fields,
});
const model = (rows: RowFragment[], fields: Partial<DayListModel> = {}): DayListModel => ({ v: 1, rows, ...fields });

const [a, b, c] = [task('a'), task('b'), task('c')];
let stage: RowStage;
const shown = () =>
  stage
    .read()
    .rows.filter(({ isLeaving }) => !isLeaving)
    .map(({ row, completed }) => row.id + (completed ? '✓' : ''))
    .join(' ');

beforeEach(() => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  stage = new RowStage();
  stage.take(model([a, b, c], { transition: 'swap' }));
});
afterEach(() => {
  stage.close();
  vi.useRealTimers();
});

test('a task shows what the user asked for until the page has answered', () => {
  const seq = stage.ask(a, true);
  expect(shown()).toBe('a✓ b c');

  stage.take(model([a, task('b', { t: 'renamed' }), c]));
  expect(shown()).toBe('a✓ b c');
  expect(stage.find('b')?.row.t).toBe('renamed');

  // Refused: the row is as it was.
  stage.take(model([a, b, c], { ack: seq }));
  expect(shown()).toBe('a b c');
});

test('a second tap is not undone by the answer to the first', () => {
  const first = stage.ask(a, true);
  const second = stage.ask(a, false);
  stage.take(model([task('a', { c: 1 }), b, c], { ack: first }));
  expect(shown()).toBe('a b c');
  stage.take(model([a, b, c], { ack: second }));
  expect(shown()).toBe('a b c');
});

test('rows keep their places until the strike is drawn, then a hidden one folds', () => {
  const seq = stage.ask(a, true);
  stage.take(model([b, c], { ack: seq, fold: ['a'] }));
  vi.advanceTimersByTime(483);
  expect(shown()).toBe('a✓ b c');

  vi.advanceTimersByTime(1);
  expect(shown()).toBe('b c');
  expect(stage.find('a')?.isLeaving).toBe(true);
  vi.advanceTimersByTime(300);
  expect(stage.find('a')).toBeUndefined();
});

test('a row that may only be read keeps its state', () => {
  const locked = task('a', { ro: 1 });
  stage.take(model([locked, b, c]));
  stage.ask(locked, true);
  expect(shown()).toBe('a b c');
});

test('a dropped row stays where it was dropped until the page has answered', () => {
  stage.lift('a');
  stage.dragTo(125);
  expect(shown()).toBe('b c a');

  // What arrives meanwhile changes contents, not places.
  stage.take(model([a, b, c, task('d')]));
  expect(shown()).toBe('b c a');
  const drop = stage.drop();
  expect(drop).toMatchObject({ order: ['b', 'c', 'a'], movedId: 'a' });

  stage.take(model([a, b, c, task('d')]));
  // A new row stays under the one that it follows on the page.
  expect(shown()).toBe('b c d a');
  stage.take(model([a, b, c, task('d')], { ack: drop?.seq }));
  expect(shown()).toBe('a b c d');
});

test('only changed rows count as changed', () => {
  expect(stage.take(model([a, task('b'), c]))).toBe(1);
});
