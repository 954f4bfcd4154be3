import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { DayRow } from '../../daylist/dayRow';
import { ROW_HEIGHT } from '../../ui/uiConstants';
import { CellPlaces, createRowView, type RowView } from './cellPlaces';

const FRAME = 16;

/** A page that draws the rows of its order in cells. */
function aPage(order: string) {
  let rows: DayRow[] = [];
  const places = new CellPlaces(
    () => rows,
    () => false,
  );
  const views = new Map<string, RowView>();
  const page = {
    places,
    /** As after a change of the store. While a row is held the page keeps the rows that it has. */
    draw(next: string) {
      if (places.isHeld()) return;
      rows = [...next].map((id) => ({ id, _kind: 'task' }) as DayRow);
      for (const [id, view] of views) {
        if (next.includes(id)) continue;
        places.remove(view);
        views.delete(id);
      }
      rows.forEach(({ id }, slot) => {
        const view = views.get(id) ?? createRowView();
        view.draggable = true;
        views.set(id, view);
        places.put(view, id, slot);
      });
    },
    order: () => rows.map(({ id }) => id).join(''),
    tops: () => Object.fromEntries([...views].map(([id, { motion }]) => [id, Math.round(motion.y.get())])),
    /** From top to bottom, without those that cannot be seen. */
    seen: () =>
      [...views]
        .filter(([, { motion }]) => motion.shown.get() > 0)
        .sort(([, one], [, other]) => one.motion.y.get() - other.motion.y.get())
        .map(([id]) => id)
        .join(''),
    isAtRest: () =>
      !places.isMoving() &&
      !places.liftedId &&
      [...views.values()].every(({ motion: { shown, scale } }) => shown.get() === 1 && scale.get() === 1),
  };
  page.draw(order);
  return page;
}

type Page = ReturnType<typeof aPage>;

/** Lets time pass frame by frame: no row may jump. */
function watch(page: Page, ms: number): void {
  for (let passed = 0; passed < ms; passed += FRAME) {
    const before = page.tops();
    vi.advanceTimersByTime(FRAME);
    for (const [id, top] of Object.entries(page.tops()))
      expect(Math.abs(top - (before[id] ?? top))).toBeLessThan(ROW_HEIGHT / 2);
  }
}

function drag(page: Page, id: string, to: number): void {
  const from = page.places.lift(id)?.motion.y.get() ?? Number.NaN;
  for (let step = 1; step <= 12; step++) {
    page.places.dragTo(from + ((to * ROW_HEIGHT - from) * step) / 12);
    watch(page, FRAME);
  }
}

beforeEach(() => void vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'performance'] }));
afterEach(() => void vi.useRealTimers());

test('whatever the page draws while a row lands, all rows go on from where they are', () => {
  const page = aPage('abcde');
  drag(page, 'a', 3);
  expect(page.seen()).toBe('bcdae');
  // Nothing comes or goes under the finger.
  page.draw('xabcde');
  expect(page.places.drop()).toEqual({ order: [...'bcdae'], movedId: 'a' });

  watch(page, 50);
  const onItsWay = page.tops();
  page.draw('bcdae');
  expect(page.tops()).toEqual(onItsWay);
  watch(page, 50);
  const before = page.tops();
  page.draw('xbcdae');
  expect(page.tops()).toEqual({ ...before, x: 0 });
  page.places.settle();
  watch(page, 2000);
  expect(page.seen()).toBe('xbcdae');
  expect(page.isAtRest()).toBe(true);
});

test('a second drag begins while the first row lands, and tells of both moves', () => {
  const page = aPage('abcde');
  drag(page, 'a', 3);
  page.places.drop();
  watch(page, 50);
  drag(page, 'b', 2);
  // What the first drop asked for comes in the middle of the second drag.
  page.draw('bcdae');
  page.places.settle();
  expect(page.seen()).toBe('cdbae');
  expect(page.places.drop()?.order.join('')).toBe('cdbae');
  page.draw('cdbae');
  page.places.settle();
  watch(page, 2000);
  expect(page.isAtRest()).toBe(true);
});

test.each([
  { end: 'is taken back', by: ({ places }: Page) => places.abandonDrag() },
  {
    end: 'is refused',
    by({ places }: Page) {
      places.drop();
      places.settle();
    },
  },
])('a drag that $end leaves all rows where they were', ({ by }) => {
  const page = aPage('abcde');
  drag(page, 'b', 4);
  by(page);
  watch(page, 2000);
  expect(page.seen()).toBe('abcde');
  expect(page.isAtRest()).toBe(true);
});

test('rows close up over one that is deleted, also under a drag that begins meanwhile', () => {
  const page = aPage('abcde');
  page.places.closeUp([...'acde'], new Map([['b', 'leave']]));
  watch(page, 150);
  expect([page.places.lift('b'), page.seen()]).toEqual([null, 'acde']);
  drag(page, 'e', 0);
  expect(page.places.drop()?.order.join('')).toBe('eacd');
  page.draw('eacd');
  page.places.settle();
  watch(page, 2000);
  expect(page.isAtRest()).toBe(true);
});
