import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { openTestApp, type TestApp } from '../../tests/testApp';
import { keyboardArrived } from '../store/heldView';
import refs from '../store/refManager';
import type { SessionRow } from '../store/sessionSelectors';
import { beginEdit, endSession, setTempTaskProps } from '../store/sessionSlice';
import { setTaskCompleted, updateTask } from '../store/tasksSlice';
import { createEditSession } from './editSession';
import { commitEditStart, EDIT_BEGUN_BY_KEYBOARD } from './editStartGate';

const NOW = '2026-03-10T08:00:00.000Z';
const DAY = '2026-03-10';
const row = (id: string, columns = {}) => ({ id, text: id, dateString: DAY, sortKey: 'a0', ...columns });

let app: TestApp;
let field: { text: string; focused: boolean };
let holdsSave: boolean;
let session: ReturnType<typeof createEditSession>;

beforeEach(async () => {
  vi.useFakeTimers({ toFake: ['Date'], now: new Date(NOW) });
  app = await openTestApp({
    lists: [{ id: 'home', list: 'Home', sortKey: 'a0' }],
    tasks: [row('milk', { listId: 'home' }), row('bread')],
    notes: [{ id: 'idea', title: 'Idea', dateString: DAY, createdDate: NOW, updatedDate: NOW }],
  });
  vi.useFakeTimers({ toFake: ['Date', 'setTimeout', 'clearTimeout'], now: new Date(NOW) });
  field = { text: '', focused: false };
  holdsSave = false;
  const handle = {
    present: ({ text }: { text: string }) => Object.assign(field, { text, focused: true }),
    write: (text: string) => Object.assign(field, { text }),
    focus: () => Object.assign(field, { focused: true }),
    isFocused: () => field.focused,
  };
  session = createEditSession(() => ({
    fieldRef: { current: handle },
    textRef: { current: field.text },
    accent: '#3d7a1f',
    mention: { reset: () => {}, holdsSave: () => holdsSave },
    setInputText: () => {},
    setEdited: () => {},
    dressAhead: () => {},
    composerHoldsKeyboard: () => false,
  }));
  session.follow(app.store);
});

afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
  refs.rowDeleters = {};
});

const stored = (id: string) =>
  Object.values(app.getState().tasks.tasks).flatMap((day) => day.filter((t) => t.id === id))[0];

function edit(id: string, item: SessionRow = { ...stored(id) }): void {
  expect(session.startEditNow(item, () => app.dispatch(beginEdit({ item })))).toBe(true);
  commitEditStart(EDIT_BEGUN_BY_KEYBOARD);
  keyboardArrived(300);
}

function type(text: string): void {
  field.text = text;
  session.onTextChanged(text);
}

async function textOf(id: string) {
  vi.useRealTimers();
  return (await app.row('tasks', id)).text;
}

test('a pause of 300 ms writes the text, trimmed, and logs one change', async () => {
  edit('milk');
  type('milk and');
  vi.advanceTimersByTime(299);
  type('milk and eggs ');
  vi.advanceTimersByTime(299);
  expect(stored('milk').text).toBe('milk');
  vi.advanceTimersByTime(1);

  expect(await textOf('milk')).toBe('milk and eggs');
  expect(await app.changes()).toMatchObject([{ entityId: 'milk', operation: 'update' }]);
});

test.each([
  { end: 'the return key', run: () => session.submit('oat milk') },
  { end: 'a tap outside', run: () => app.dispatch(endSession()) },
  { end: 'the app going to the background', run: () => session.flush() },
  { end: 'another row', run: () => edit('bread') },
  { end: 'another row, begun without the flap', run: () => app.dispatch(beginEdit({ item: stored('bread') })) },
])('$end saves what was typed just before', async ({ run }) => {
  edit('milk');
  type('oat milk');
  run();

  expect(await textOf('milk')).toBe('oat milk');
  expect(await textOf('bread')).toBe('bread');
});

test('text typed before the keyboard has arrived is saved, also when the edit ends at once', async () => {
  const item = { ...stored('milk') };
  session.startEditNow(item, () => app.dispatch(beginEdit({ item })));
  type('soy milk');
  commitEditStart(EDIT_BEGUN_BY_KEYBOARD);
  session.endedEditRef.current = true;
  app.dispatch(endSession());

  expect(await textOf('milk')).toBe('soy milk');
});

test('what others changed during the edit stays, and the row is found on the day it was moved to', async () => {
  edit('milk');
  const { text, listId } = stored('milk');
  app.dispatch(setTaskCompleted({ id: 'milk', dateString: DAY, completed: true }));
  app.dispatch(updateTask({ id: 'milk', dateString: DAY, newDateString: '2026-03-11', text, listId, time: NOW }));
  // A list that the gate would refuse.
  app.dispatch(setTempTaskProps([{ key: 'listId', value: 'elsewhere' }]));
  type('oat milk');
  app.dispatch(endSession());

  vi.useRealTimers();
  expect(await app.row('tasks', 'milk')).toMatchObject({
    text: 'oat milk',
    dateString: '2026-03-11',
    completed: 1,
    time: NOW,
    listId: 'home',
  });
});

test('the return key without a change of the text keeps what a sync brought', async () => {
  edit('milk');
  app.dispatch(updateTask({ id: 'milk', dateString: DAY, text: 'two milks', listId: 'home' }));
  session.submit('milk');

  expect(await textOf('milk')).toBe('two milks');
});

test('undo brings back the text from before the edit', async () => {
  edit('milk');
  type('bilk');
  vi.advanceTimersByTime(300);
  expect(stored('milk').text).toBe('bilk');
  session.onUndoPress();

  expect(field.text).toBe('milk');
  expect(await textOf('milk')).toBe('milk');
});

test('an emptied task keeps its text, an emptied note does not', async () => {
  edit('milk');
  session.onCleared();
  app.dispatch(endSession());
  edit('idea', { ...app.getState().notes.notes[DAY][0], _kind: 'note' });
  session.onCleared();
  app.dispatch(endSession());

  expect(await textOf('milk')).toBe('milk');
  expect((await app.row('notes', 'idea')).title).toBe('');
});

test('a half-typed mention waits for the end of the edit', () => {
  edit('milk');
  holdsSave = true;
  type('milk @on');
  vi.advanceTimersByTime(1000);
  expect(stored('milk').text).toBe('milk');
  app.dispatch(endSession());
  expect(stored('milk').text).toBe('milk @on');
});

test('the trash drops the unsaved text and leaves the deletion to the day page', () => {
  const deleteRow = vi.fn(() => void app.dispatch(endSession()));
  edit('milk');
  refs.rowDeleters.milk = deleteRow;
  type('oat milk');
  session.onTrashPress();

  expect(deleteRow).toHaveBeenCalledOnce();
  expect(stored('milk').text).toBe('milk');
});
