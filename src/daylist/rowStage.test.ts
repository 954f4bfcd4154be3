import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { ROW_HEIGHT } from '../ui/uiConstants';
import type { DayListModel, RowFragment } from './dayListModel';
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
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'performance'] });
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

  // The page has refused the change: the row shows its old state again.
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

test('while a strike is drawn a deleted row fades at once, and the toggle does not count yet', () => {
  const toggle = (count: string) => task('toggle', { k: 'toggle', t: count });
  stage.take(model([a, b, c, toggle('1')]));
  const seq = stage.ask(a, true);
  stage.take(model([b, c, toggle('2')], { ack: seq, fold: ['a'] }));
  stage.take(model([c, toggle('2')], { ack: seq }));
  expect(shown()).toBe('a✓ c toggle');
  expect(stage.find('toggle')?.row.t).toBe('1');

  vi.advanceTimersByTime(484);
  expect(shown()).toBe('c toggle');
  expect(stage.find('toggle')?.row.t).toBe('2');
});

const tops = () => stage.read().rows.map(({ row, motion }) => `${row.id} ${Math.round(motion.y.get())}`);

test('a row goes home without passing over the others, which close up', () => {
  const seq = stage.ask(a, true);
  stage.take(model([b, c, task('a', { c: 1 })], { ack: seq }));
  vi.advanceTimersByTime(484 + 250);
  expect(stage.find('a')?.motion.shown.get()).toBeLessThanOrEqual(0);
  expect(tops()).toContain('a 0');
  vi.advanceTimersByTime(100);
  expect(tops()).toEqual(['b 0', 'c 60', 'a 120']);
  vi.advanceTimersByTime(300);
  expect(stage.find('a')?.motion.shown.get()).toBe(1);
});

test('what stands below the list glides down when completed rows are opened above it', () => {
  stage.take(model([a, b, c, task('done'), task('too')], { transition: 'expand' }));
  expect([stage.height.get(), stage.below.get()]).toEqual([5 * ROW_HEIGHT, -2 * ROW_HEIGHT]);
  vi.advanceTimersByTime(400);
  expect(stage.below.get()).toBe(0);
});

test('a row that is taken back half gone returns from there', () => {
  const seq = stage.ask(a, true);
  stage.take(model([b, c], { ack: seq, fold: ['a'] }));
  vi.advanceTimersByTime(484 + 50);
  const left = stage.find('a')?.motion.shown.get() ?? 0;
  expect(left).toBeGreaterThan(0);
  expect(left).toBeLessThan(1);

  stage.take(model([a, b, c], { ack: seq, transition: 'arrival', enter: 'a' }));
  expect(stage.find('a')?.motion.shown.get()).toBeGreaterThanOrEqual(left);
  vi.advanceTimersByTime(1000);
  expect(tops()).toEqual(['a 0', 'b 60', 'c 120']);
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

  // A model that arrives during a drag changes the contents of the rows, but not their places.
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

test('rows in view stand still while others arrive above them', () => {
  const scrolled: string[] = [];
  stage.keepInView = (before, after) => {
    scrolled.push(`${before.length} to ${after.length}`);
    return ROW_HEIGHT;
  };
  const places = () => stage.read().rows.map(({ row, motion }) => `${row.id} ${motion.y.get()}`);
  stage.take(model([task('new'), a, b, c], { transition: 'sync' }));
  expect(scrolled).toEqual(['3 to 4']);
  expect(places().slice(1)).toEqual(['a 60', 'b 120', 'c 180']);
});

test('rows travel only where the list draws them', () => {
  stage.drawnRange = { first: 0, last: 0 };
  stage.take(model([c, a, b], { transition: 'arrival' }));
  const places = stage.read().rows.map(({ row, motion }) => `${row.id} ${motion.y.get()}`);
  expect(places).toEqual(['c 120', 'a 0', 'b 120']);
});

test('only changed rows count as changed', () => {
  expect(stage.take(model([a, task('b'), c]))).toBe(1);
});

/** A page that answers the list as the real one does, in an order that a seed decides. */
function playAtRandom(seed: number): { wanted: string } {
  let state = seed;
  const below = (limit: number) => {
    state = (state * 48271) % 2147483647;
    return state % limit;
  };
  let rows = [a, b, c, task('d'), task('e')];
  let hidden: RowFragment[] = [];
  const answer = (fields: Partial<DayListModel> = {}) => stage.take(model(rows, fields));
  answer({ transition: 'swap' });

  const deeds = [
    function complete() {
      const drawn = stage.read().rows[below(rows.length)];
      if (!drawn || drawn.isLeaving) return;
      const { id } = drawn.row;
      const seq = stage.ask(drawn.row, !drawn.completed);
      const before = [...rows, ...hidden].find((row) => row.id === id);
      if (!before || below(4) === 0) return answer({ ack: seq });
      if (before.c) {
        hidden = hidden.filter((row) => row !== before);
        rows = [...rows.filter((row) => row !== before), task(id)];
        return answer({ ack: seq });
      }
      hidden = [...hidden, task(id, { c: 1 })];
      rows = rows.filter((row) => row !== before);
      return answer({ ack: seq, fold: [id] });
    },
    function completeInSight() {
      const drawn = stage.read().rows[below(rows.length)];
      const at = rows.findIndex(({ id }) => id === drawn?.row.id);
      if (!drawn || drawn.isLeaving || at < 0) return;
      const completed = !drawn.completed;
      const seq = stage.ask(drawn.row, completed);
      const home = completed ? rows.length : 0;
      rows = rows.toSpliced(at, 1).toSpliced(home, 0, task(drawn.row.id, { c: completed ? 1 : undefined }));
      return answer({ ack: seq });
    },
    function remove() {
      rows = rows.toSpliced(below(rows.length + 1), 1);
      return answer();
    },
    function arrive() {
      rows = rows.toSpliced(below(rows.length + 1), below(2), task(`new${below(1000)}-${rows.length}`));
      return answer({ transition: below(2) ? 'sync' : 'arrival' });
    },
    function toggle() {
      rows = hidden.length ? [...rows, ...hidden] : rows.filter(({ c: isDone }) => !isDone);
      answer({ transition: hidden.length ? 'expand' : 'collapse' });
      hidden = [];
    },
    function drag() {
      const drawn = stage.read().rows[below(rows.length)];
      if (!drawn || !stage.lift(drawn.row.id)) return;
      stage.dragTo(below(400));
      if (below(2)) deeds[2 + below(2)]?.();
      vi.advanceTimersByTime(below(600));
      const drop = stage.drop();
      if (!drop) return;
      const isTaken = below(2) && rows.length === drop.order.length && rows.every(({ id }) => drop.order.includes(id));
      if (isTaken) rows = drop.order.map((id) => rows.find((row) => row.id === id) as RowFragment);
      return answer({ ack: drop.seq });
    },
  ];
  for (let step = 0; step < 12; step++) {
    deeds[below(deeds.length)]?.();
    vi.advanceTimersByTime(below(500));
  }
  vi.advanceTimersByTime(2000);
  return { wanted: rows.map(({ id, c: isDone }) => id + (isDone ? '✓' : '')).join(' ') };
}

test('whatever interrupts a motion, the list ends as the page has it', () => {
  for (let seed = 1; seed <= 60; seed++) {
    stage = new RowStage();
    const { wanted } = playAtRandom(seed);
    expect(`${seed}: ${shown()}`).toBe(`${seed}: ${wanted}`);
    const places = stage
      .read()
      .rows.map(({ motion: { y, shown: opacity, scale } }) => [y.get(), opacity.get(), scale.get()]);
    expect(places).toEqual(places.map((_, slot) => [slot * ROW_HEIGHT, 1, 1]));
    stage.close();
  }
});
