import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { openTestApp, type TestApp } from '../../tests/testApp';
import type { SessionRow } from '../store/sessionSelectors';
import { beginEdit, endSession, setScheduleMenuVisible, setTempTaskProps } from '../store/sessionSlice';
import { setTaskCompleted } from '../store/tasksSlice';
import { createMenuOpenings } from './menuState';

const DAY = '2026-03-10';
const AT_NINE = '2026-03-12T07:00:00.000Z';
const AT_TEN = '2026-03-12T08:00:00.000Z';

let app: TestApp;
let committed: { current: boolean };
let openings: ReturnType<typeof createMenuOpenings>;

beforeEach(async () => {
  app = await openTestApp({
    tasks: [{ id: 'milk', text: 'milk', dateString: DAY, sortKey: 'a0', time: AT_NINE, scheduleOptionId: 'nine' }],
  });
  committed = { current: false };
  openings = createMenuOpenings(committed);
});

afterEach(() => {
  vi.restoreAllMocks();
});

const item = () => app.getState().nonPersistent.tempTask;
const pick = (time: string) => app.dispatch(setTempTaskProps([{ key: 'time', value: time }]));

function open(): void {
  app.dispatch(setScheduleMenuVisible(true));
  openings.opened(app.store);
}

function close(): void {
  app.dispatch(setScheduleMenuVisible(false));
  openings.closed(app.store);
}

test('a close without a commit puts the reminder back and leaves what others changed', async () => {
  app.dispatch(beginEdit({ item: app.getState().tasks.tasks[DAY][0] as SessionRow }));
  open();
  expect(item()).toMatchObject({ time: AT_NINE, scheduleOptionId: null });
  pick(AT_TEN);
  app.dispatch(setTaskCompleted({ id: 'milk', dateString: DAY, completed: true }));
  close();

  expect(item()).toMatchObject({ time: AT_NINE, scheduleOptionId: 'nine' });
  expect(await app.row('tasks', 'milk')).toMatchObject({ time: AT_NINE, scheduleOptionId: 'nine', completed: 1 });
});

test('a committed reminder stays', () => {
  app.dispatch(
    setTempTaskProps(Object.entries({ id: 'new', type: 'draft' }).map(([key, value]) => ({ key: key as 'id', value }))),
  );
  open();
  pick(AT_TEN);
  committed.current = true;
  close();
  expect(item().time).toBe(AT_TEN);
  expect(committed.current).toBe(false);
});

test('a draft filed with the sheet open gives its reminder to no other', () => {
  app.dispatch(
    setTempTaskProps([
      { key: 'id', value: 'first' },
      { key: 'type', value: 'draft' },
      { key: 'time', value: AT_NINE },
    ]),
  );
  open();
  app.dispatch(
    setTempTaskProps([
      { key: 'id', value: 'second' },
      { key: 'time', value: null },
    ]),
  );
  close();
  expect(item()).toMatchObject({ id: 'second', time: null });
});

test('the end of the edit with the sheet open writes nothing', async () => {
  app.dispatch(beginEdit({ item: app.getState().tasks.tasks[DAY][0] as SessionRow }));
  open();
  pick(AT_TEN);
  app.dispatch(endSession());
  openings.closed(app.store);
  expect(await app.changes()).toEqual([]);
});
