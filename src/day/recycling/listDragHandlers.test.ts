import { makeMutable, type SharedValue } from 'react-native-reanimated';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { DragRowEntry } from './cellPositions';
import { type CoverEntry, createDragState, type ListDragInputs } from './dragState';

vi.mock('../../ui/haptics', () => ({ hapticImpact() {}, hapticSelection() {} }));

import { heldOrder } from '../../daylist/heldOrder';
import { type PositionMap, positionsToOrder } from '../../daylist/sortable';
import { createListDragHandlers } from './listDragHandlers';

const HEADER = 64;
const VIEWPORT = 600;
const ROW = 60;
const FRAME = 16;
const NEVER = Number.POSITIVE_INFINITY;

/** A page that draws its rows, the ghost and the cover after given delays, and records what the drag reports. */
function aPage(order: string, { ghostMs = 30, coverMs = 30, drawMs = 50, uncovers = true } = {}) {
  const state = createDragState();
  const positions: SharedValue<PositionMap> = makeMutable({});
  const isDragging = makeMutable(false);
  const editingIdSV = makeMutable<string | null>(null);
  const heldSV = makeMutable(false);
  const scrollOffsetY = makeMutable(0);
  const itemCountSV = makeMutable(0);
  const views = new Map<string, DragRowEntry>();
  const told: string[] = [];
  const dropped: string[] = [];
  let rows: string[] = [];
  let ghost: string | null = null;
  let copies: readonly CoverEntry[] = [];
  let lastKey = 0;

  const later = (ms: number, run: () => void) => {
    if (ms < NEVER) setTimeout(run, ms);
  };
  const inputs: ListDragInputs = {
    sortableList: { positions, isDragging, syncGeneration: makeMutable(0), itemHeight: ROW },
    listRef: { current: null },
    scrollOffsetY,
    containerHeight: makeMutable(VIEWPORT),
    contentHeight: makeMutable(VIEWPORT),
    itemCountSV,
    slotRangeOf: (_, slots) => ({ first: 0, last: Object.keys(slots).length - 1 }),
    headerOffset: HEADER,
    bottomInsetSV: makeMutable(0),
    heldSV,
    editingIdSV,
    onGrab(id) {
      later(ghostMs, () => {
        ghost = id;
        state.ghostReadyId.set(id);
        drag.follow();
      });
    },
    onLift: (id) => void told.push(`lift ${id}`),
    onRelease(id) {
      if (ghost === id) ghost = null;
    },
    onCover(nonce, covered) {
      later(coverMs, () => {
        copies = covered;
        state.coverReady.set(nonce);
        drag.onCoverReady();
      });
    },
    onUncover() {
      copies = [];
    },
    onDrop: (slots) => void dropped.push(positionsToOrder(slots).join('')),
    onReorder(slots) {
      told.push(`reorder ${positionsToOrder(slots).join('')}`);
      rows = heldOrder(positionsToOrder(slots), rows);
      later(drawMs, drawn);
    },
    onRemoved(id) {
      told.push(`remove ${id}`);
      rows = rows.filter((row) => row !== id);
      later(drawMs, drawn);
    },
  };
  const drag = createListDragHandlers(state, () => inputs);

  function draw(): void {
    for (const [id, { key }] of views) {
      if (rows.includes(id)) continue;
      drag.removeRow(key);
      views.delete(id);
    }
    rows.forEach((id, home) => {
      const motion = { dragY: makeMutable(0), lifted: makeMutable(0), shown: makeMutable(1) };
      const view = {
        pinned: false,
        draggable: true,
        dims: true,
        key: ++lastKey,
        ...motion,
        ...views.get(id),
        id,
        home,
      };
      views.set(id, view);
      drag.addRow(view);
    });
    if (isDragging.get()) return;
    positions.set(Object.fromEntries(rows.map((id, slot) => [id, slot])));
    itemCountSV.set(rows.length);
    drag.onSynced();
  }
  function drawn(): void {
    draw();
    if (uncovers) drag.uncover();
  }
  rows = [...order];
  draw();

  /** Everything that shows a row, with its distance from the top of the first slot. */
  function picture(): Array<{ id: string; y: number }> {
    const shown = [...views.values()]
      .filter(({ lifted, shown: opacity }) => !lifted.get() && opacity.get() > 0)
      .map(({ id, home, dragY }) => ({ id, y: home * ROW + dragY.get() }));
    const ghostId = state.ghostShownId.get();
    if (ghostId && ghostId === ghost) shown.push({ id: ghostId, y: drag.ghostTop() + scrollOffsetY.get() - HEADER });
    if (state.coverShown.get()) shown.push(...copies.map(({ id, slot }) => ({ id, y: slot * ROW })));
    return shown.sort((a, b) => a.y - b.y);
  }

  return {
    ...{ state, drag, told, dropped, views, heldSV, editingIdSV, isDragging, scrollOffsetY },
    /** What the user sees, from top to bottom. */
    seen: () =>
      picture()
        .map(({ id }) => id)
        .join(''),
    picture,
    /** A sync gives the page other rows. */
    receive(next: string) {
      rows = [...next];
      drag.endLanding();
      draw();
    },
    rows: () => rows.join(''),
    touch: (slot: number) => drag.onTouchesDown({ y: HEADER + slot * ROW + 30, touches: 1 }),
    moveTo: (slot: number, from: number) => drag.onUpdate({ absoluteY: (slot - from) * ROW }),
  };
}

type Page = ReturnType<typeof aPage>;

/** Lets time pass frame by frame: no row may be missing, show twice or jump. */
async function watch(page: Page, ms: number, gone = ''): Promise<void> {
  for (let passed = 0; passed < ms; passed += FRAME) {
    const before = new Map(page.picture().map(({ id, y }) => [id, y]));
    await vi.advanceTimersByTimeAsync(FRAME);
    const now = page.picture().filter(({ id }) => !gone.includes(id));
    expect(now.map(({ id }) => id).sort()).toEqual([...page.views.keys()].filter((id) => !gone.includes(id)).sort());
    for (const { id, y } of now) expect(Math.abs(y - (before.get(id) ?? y))).toBeLessThan(ROW / 2);
  }
}

/** A finger takes a row from one slot to another. */
async function dragRow(page: Page, from: number, to: number, gone = ''): Promise<void> {
  expect(page.touch(from)).toBe(true);
  await watch(page, 150, gone);
  page.drag.onStart({ absoluteY: 0 });
  for (let step = 1; step <= 12; step++) {
    page.moveTo(from + ((to - from) * step) / 12, from);
    await watch(page, FRAME, gone);
  }
}

const atRest = (page: Page) =>
  [...page.views.values()].every(
    ({ dragY, lifted, shown }) => dragY.get() === 0 && lifted.get() === 0 && shown.get() === 1,
  );

beforeEach(() => void vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'performance'] }));
afterEach(() => void vi.useRealTimers());

test.each([
  { name: 'and lands under its cover', to: 3, page: {} },
  { name: 'with a slow page', to: 3, page: { drawMs: 900 } },
  { name: 'by its own view when no ghost is drawn', to: 3, page: { ghostMs: NEVER } },
  { name: 'by a ghost that takes over in the middle', to: 3, page: { ghostMs: 250 } },
  { name: 'without a cover when none is drawn', to: 3, page: { coverMs: NEVER } },
  { name: 'with a cover that comes while it waits', to: 3, page: { coverMs: 1000 } },
  { name: 'and back to its own slot', to: 0, page: {} },
])('a row is dragged $name', async ({ to, page: given }) => {
  const page = aPage('abcde', given);
  await dragRow(page, 0, to);
  const order = to ? 'bcdae' : 'abcde';
  expect(page.seen()).toBe(order);
  page.drag.onFinalize();
  await watch(page, 3000);
  expect(page.told).toEqual(['lift a', `reorder ${order}`]);
  expect(page.seen()).toBe(order);
  expect(atRest(page)).toBe(true);
});

test('a row lands in its slot also when the list scrolls meanwhile', async () => {
  const page = aPage('abcde');
  await dragRow(page, 0, 3);
  page.drag.onFinalize();
  for (let offset = 0; offset < 300; offset += 20) {
    page.scrollOffsetY.set(offset);
    await watch(page, FRAME);
  }
  await watch(page, 3000);
  expect(atRest(page)).toBe(true);
});

test('a cover that nobody takes down falls by itself', async () => {
  const page = aPage('abcde', { uncovers: false });
  await dragRow(page, 0, 3);
  page.drag.onFinalize();
  await watch(page, 1000);
  expect(page.state.coverShown.get()).toBe(1);
  await watch(page, 2000);
  expect(page.state.coverShown.get()).toBe(0);
  expect(page.seen()).toBe('bcdae');
  expect(atRest(page)).toBe(true);
});

test('a second lift while the first row still lands tells of both moves at once', async () => {
  const page = aPage('abcde');
  await dragRow(page, 0, 3);
  page.drag.onFinalize();
  await watch(page, 50);
  await dragRow(page, 0, 2);
  page.drag.onFinalize();
  await watch(page, 3000);
  expect(page.told).toEqual(['lift a', 'lift b', 'reorder cdbae']);
  expect(page.dropped).toEqual(['bcdae', 'cdbae']);
  expect(atRest(page)).toBe(true);
});

test.each([300, 450, 600, 750])('a second row can be lifted %s ms after a drop', async (ms) => {
  const page = aPage('abcde', { coverMs: 500 });
  await dragRow(page, 0, 3);
  page.drag.onFinalize();
  await watch(page, ms);
  await dragRow(page, 0, 2);
  page.drag.onFinalize();
  await watch(page, 3000);
  expect([page.dropped, page.seen()]).toEqual([['bcdae', 'cdbae'], 'cdbae']);
  expect(atRest(page)).toBe(true);
});

test.each([50, 400, 700])('a row that comes %s ms after a drop is seen at once', async (ms) => {
  const page = aPage('abcde', { coverMs: 500 });
  await dragRow(page, 0, 3);
  page.drag.onFinalize();
  await watch(page, ms);
  page.receive('xbcdae');
  expect(page.seen()).toBe('xbcdae');
  await watch(page, 3000);
  expect([page.seen(), atRest(page)]).toEqual(['xbcdae', true]);
});

test('a drag that is taken back stores nothing', async () => {
  const page = aPage('abcde');
  await dragRow(page, 0, 3);
  page.drag.onFinalize(true);
  await watch(page, 3000);
  expect([page.dropped, page.seen(), atRest(page)]).toEqual([[], 'abcde', true]);
});

test('a touch that lifts nothing leaves the landing row its way', async () => {
  const page = aPage('abcde');
  await dragRow(page, 0, 3);
  page.drag.onFinalize();
  await watch(page, 50);
  // Touches the row that is still landing.
  page.touch(3);
  await watch(page, 50);
  page.drag.onFinalize();
  await watch(page, 3000);
  expect(page.told).toEqual(['lift a', 'reorder bcdae']);
  expect(atRest(page)).toBe(true);
});

test('the landing row can be lifted again', async () => {
  const page = aPage('abcde', { ghostMs: 10 });
  await dragRow(page, 0, 3);
  page.drag.onFinalize();
  await watch(page, 50);
  await dragRow(page, 3, 1);
  await watch(page, 1500);
  expect(page.state.ghostShownId.get()).toBe('a');
  page.drag.onFinalize();
  await watch(page, 3000);
  expect(page.told).toEqual(['lift a', 'lift a', 'reorder bacde']);
  expect(atRest(page)).toBe(true);
});

test.each([
  { name: 'closes its gap under a cover', removed: 'b', page: {} },
  { name: 'closes its gap without a cover', removed: 'b', page: { coverMs: NEVER } },
  { name: 'at the end moves nobody', removed: 'e', page: {} },
])('a removed row $name and is deleted once', async ({ removed, page: given }) => {
  const page = aPage('abcde', given);
  page.drag.beginRemoval(removed);
  page.drag.closeRemoval(removed);
  expect(page.told).toEqual([]);
  await watch(page, 3000, removed);
  expect(page.told).toEqual([`remove ${removed}`]);
  expect(page.seen()).toBe('abcde'.replace(removed, ''));
  expect(atRest(page)).toBe(true);
  expect(page.touch(0)).toBe(true);
  expect(page.state.grabbedId.get()).toBe('a');
});

test.each([
  { name: 'fades', closes: false, waits: 50 },
  { name: 'waits for the end of an edit', closes: false, waits: 2000 },
  { name: 'closes its gap', closes: true, waits: 100 },
  { name: 'waits for its cover', closes: true, waits: 400 },
])('a removal can be forced while it $name', async ({ closes, waits }) => {
  const page = aPage('abcde', { coverMs: 500 });
  page.drag.beginRemoval('b');
  if (closes) page.drag.closeRemoval('b');
  await watch(page, waits, 'b');
  expect(page.told).toEqual([]);
  page.drag.forceRemoval('b');
  page.drag.forceRemoval('b');
  await vi.advanceTimersByTimeAsync(3000);
  expect(page.told).toEqual(['remove b']);
  expect(page.seen()).toBe('acde');
  expect(atRest(page)).toBe(true);
});

test('nothing can be lifted while a row is removed, and no second row goes with it', async () => {
  const page = aPage('abcde');
  page.drag.beginRemoval('b');
  page.drag.beginRemoval('c');
  await watch(page, 200, 'b');
  expect(page.seen()).toBe('acde');
  expect(page.touch(0)).toBe(true);
  page.drag.onStart({ absoluteY: 0 });
  page.moveTo(3, 0);
  expect(page.seen()).toBe('acde');
  expect(page.told).toEqual([]);
});

test('a row deleted under a drag goes at once, and the drag goes on', async () => {
  const page = aPage('abcde');
  await dragRow(page, 0, 2);
  page.drag.beginRemoval('d');
  page.drag.closeRemoval('d');
  await watch(page, 200, 'd');
  expect(page.told).toEqual(['lift a', 'remove d']);
  page.moveTo(1, 0);
  await watch(page, 500);
  expect(page.seen()).toBe('bace');
  page.drag.onFinalize();
  await vi.advanceTimersByTimeAsync(3000);
  expect(page.seen()).toBe('bace');
  expect(atRest(page)).toBe(true);
});

test('a row that fades when the cover falls does not come back', async () => {
  const page = aPage('abcde', { drawMs: 300 });
  await dragRow(page, 0, 3);
  page.drag.onFinalize();
  while (!page.state.coverShown.get()) await vi.advanceTimersByTimeAsync(FRAME);
  page.drag.beginRemoval('e');
  await vi.advanceTimersByTimeAsync(1000);
  expect(page.state.coverShown.get()).toBe(0);
  expect(page.seen()).toBe('bcda');
});

test('a removal that is forced under a drag leaves the rows to the finger', async () => {
  const page = aPage('abcde');
  await dragRow(page, 0, 2);
  page.drag.beginRemoval('d');
  page.drag.forceRemoval('d');
  await watch(page, 200, 'd');
  expect(page.isDragging.get()).toBe(true);
  expect(page.seen()).toBe('bcae');
});

test('rows that come or are drawn anew during a drag stand where the finger has put them', async () => {
  const page = aPage('abcde');
  await dragRow(page, 0, 3);
  // A row is still moving when the list renders the same rows again.
  const onItsWay = page.picture();
  page.receive('abcde');
  expect(page.picture()).toEqual(onItsWay);
  await watch(page, 1500);
  const before = page.picture();
  page.receive('xabcde');
  // The new row has no slot yet.
  expect(page.picture()).toEqual(before);
  page.drag.onFinalize();
  await vi.advanceTimersByTimeAsync(3000);
  expect(page.seen()).toBe('xbcdae');
  expect(atRest(page)).toBe(true);
});

test('a view that comes to show another row forgets the one before', async () => {
  const page = aPage('abcde');
  page.editingIdSV.set('b');
  page.drag.onEditing('b', null);
  await vi.advanceTimersByTimeAsync(200);
  const view = page.views.get('b') as DragRowEntry;
  expect(view.shown.get()).toBeCloseTo(0.4);

  page.drag.addRow({ ...view, id: 'x' });
  expect(view.shown.get()).toBe(1);
  page.drag.addRow({ ...view, dims: false });
  expect(view.shown.get()).toBe(1);
  page.drag.addRow({ ...view, id: 'x' });
  page.drag.addRow(view);
  expect(view.shown.get()).toBeCloseTo(0.4);
});

test('rows that a sync takes away fade and cannot be grabbed; those that stay are there again', async () => {
  const page = aPage('abcde');
  page.drag.fadeOutLeaving(['b', 'c']);
  await vi.advanceTimersByTimeAsync(200);
  expect(page.seen()).toBe('ade');
  expect(page.touch(1)).toBe(false);
  page.drag.settleLeaving(['b', 'c']);
  await vi.advanceTimersByTimeAsync(200);
  expect(atRest(page)).toBe(true);
});

test('what is dropped or removed is told at once when the app is left', async () => {
  const page = aPage('abcde');
  await dragRow(page, 0, 3);
  page.drag.commitNow();
  page.drag.onFinalize();
  page.drag.commitNow();
  await vi.advanceTimersByTimeAsync(0);
  expect(page.told).toEqual(['lift a', 'reorder bcdae']);
  await vi.advanceTimersByTimeAsync(3000);
  page.drag.beginRemoval('b');
  page.drag.closeRemoval('b');
  page.drag.commitNow();
  await vi.advanceTimersByTimeAsync(3000);
  expect(page.told.slice(2)).toEqual(['remove b']);
  expect(page.seen()).toBe('cdae');
  expect(atRest(page)).toBe(true);
});

test('a touch finds no row that may not be dragged, nor any while rows fold', () => {
  const page = aPage('abcde');
  expect(page.touch(7)).toBe(false);
  page.drag.addRow({ ...(page.views.get('a') as DragRowEntry), draggable: false });
  expect(page.touch(0)).toBe(false);
  expect(page.touch(1)).toBe(true);
  page.heldSV.set(true);
  expect(page.touch(1)).toBe(false);
});

/** Random drags, removals and syncs on a page with random delays. The seed decides them all. */
async function playAtRandom(seed: number): Promise<Page> {
  let random = seed;
  const below = (limit: number) => {
    random = (random * 48271) % 2147483647;
    return random % limit;
  };
  const copiesAfter = () => [10, 200, 900, NEVER][below(4)];
  const page = aPage('abcdef', { ghostMs: copiesAfter(), coverMs: copiesAfter(), drawMs: below(300) });
  const { drag } = page;
  const pass = () => vi.advanceTimersByTimeAsync(below(2) * below(900));
  const someRow = () => page.rows()[below(page.rows().length)] ?? '';
  const change = () => {
    const rows = [...page.rows()];
    const taken = rows.splice(below(rows.length), below(3));
    if (below(2)) rows.splice(below(rows.length + 1), 0, ...taken);
    if (below(2)) rows.splice(below(rows.length + 1), 0, String.fromCharCode(103 + below(15)));
    page.receive([...new Set(rows)].join(''));
  };
  const remove = async () => {
    const id = someRow();
    drag.beginRemoval(id);
    if (below(3)) drag.closeRemoval(id);
    await pass();
    if (below(2)) drag.forceRemoval(id);
    else drag.closeRemoval(id);
  };
  const deeds = [
    change,
    remove,
    async () => {
      if (!page.touch(below(6))) return;
      await vi.advanceTimersByTimeAsync(below(150));
      drag.onFinalize();
    },
    async () => {
      if (!page.touch(below(6))) return;
      await vi.advanceTimersByTimeAsync(150);
      drag.onStart({ absoluteY: 0 });
      for (let moves = below(5); moves > 0; moves--) {
        drag.onUpdate({ absoluteY: below(600) - 300 });
        await pass();
      }
      if (below(4) === 0) await (below(2) ? change : remove)();
      drag.onFinalize();
    },
    async () => {
      const ids = [someRow(), someRow()];
      drag.fadeOutLeaving(ids);
      await pass();
      drag.settleLeaving(ids);
    },
    drag.commitNow,
  ];
  for (let step = 0; step < 8; step++) {
    await deeds[below(deeds.length)]?.();
    await pass();
  }
  await vi.advanceTimersByTimeAsync(6000);
  return page;
}

test('whatever comes together, the rows end where the page has them', async () => {
  for (let seed = 1; seed <= 40; seed++) {
    const page = await playAtRandom(seed);
    expect(`${seed}: ${page.seen()}`).toBe(`${seed}: ${page.rows()}`);
    expect([seed, atRest(page), page.isDragging.get(), page.state.live.get()]).toEqual([seed, true, false, false]);
    expect(page.touch(0)).toBe(page.rows() !== '');
    expect(page.state.grabbedId.get()).toBe(page.rows()[0] ?? null);
  }
});
