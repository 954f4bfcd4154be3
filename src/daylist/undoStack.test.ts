import { beforeEach, expect, test, vi } from 'vitest';
import { openTestApp, type TestApp } from '../../tests/testApp';
import type { List, Task } from '../db/records';
import { initI18n } from '../i18n/i18n';
import { addList, deleteList } from '../store/listsSlice';
import { addNote, removeNote, setAllNotes } from '../store/notesSlice';
import { findLiveTask, revealRow } from '../store/rowReveal';
import { setActiveFilter } from '../store/sessionSlice';
import { addTask, removeListTasks, removeTask, setAllTasks, updateTask } from '../store/tasksSlice';
import { _setActiveToastRef } from '../ui/toast';
import { createToastQueue } from '../ui/toastQueue';
import {
  captureListDeleteSnapshot,
  dropUndo,
  pushUndo,
  showListDeleteUndoToast,
  showNoteDeleteUndoToast,
  showTaskDeleteUndoToast,
} from './undoStack';

const DAY = '2026-12-22';

let app: TestApp;
let queue: ReturnType<typeof createToastQueue>;

const shownTitle = () => (queue.shown().visible ? queue.shown().record?.title : null);
/** Hides the toast. The view then reports that it has gone. */
const letToastGo = () => {
  queue.operations.dismiss();
  queue.dismissed();
};

const entry = (title: string, more: Partial<Parameters<typeof pushUndo>[0]> = {}) => ({
  icon: 'trash',
  title,
  message: '',
  undo: vi.fn(),
  finish: vi.fn(),
  ...more,
});

beforeEach(async () => {
  vi.useFakeTimers({ toFake: ['Date'] });
  vi.setSystemTime('2026-12-22T09:00:00Z');
  app = await openTestApp();
  initI18n('en');
  queue = createToastQueue(
    () => ({}),
    () => {},
  );
  _setActiveToastRef(queue.operations);
  return () => queue.stop();
});

test('one toast takes undos back newest first, and finishes what is left', () => {
  const [first, second, third] = [entry('First'), entry('Second'), entry('Third')];
  for (const each of [first, second, third]) pushUndo(each);
  expect(shownTitle()).toBe('Third · 2 more');

  queue.actionPressed();
  expect(third.undo).toHaveBeenCalledOnce();
  expect(shownTitle()).toBe('Second · 1 more');

  letToastGo();
  expect([first, second, third].map(({ finish }) => vi.mocked(finish!).mock.calls.length)).toEqual([1, 1, 0]);
});

test('a newer entry with the same key replaces the older, and dropping the last one ends the toast', () => {
  const [older, newer] = [entry('Older', { key: 'k' }), entry('Newer', { key: 'k' })];
  pushUndo(older);
  pushUndo(newer);
  expect(shownTitle()).toBe('Newer');

  dropUndo('k');
  expect(shownTitle()).toBeNull();
  queue.dismissed();
  expect([older.finish, newer.finish].map((finish) => vi.mocked(finish!).mock.calls.length)).toEqual([0, 0]);
});

test('without a place for toasts the change is final at once', () => {
  _setActiveToastRef(null);
  const lost = entry('Lost');
  pushUndo(lost);
  expect(lost.finish).toHaveBeenCalledOnce();
});

test.each([
  { time: '2026-12-22T10:00:00.000Z', reminders: ['t'] },
  { time: '2026-12-22T08:00:00.000Z', reminders: [] },
])('a restored task with a reminder at $time', async ({ time, reminders }) => {
  app.dispatch(addTask({ id: 't', text: 'Water', dateString: DAY, time }));
  const task = findLiveTask(app.getState(), 't') as Task;
  app.dispatch(removeTask({ id: 't', dateString: DAY }));
  showTaskDeleteUndoToast(task);
  queue.actionPressed();

  expect(findLiveTask(app.getState(), 't')).toMatchObject({ text: 'Water', time });
  expect(app.device.alarmList.pending().map(({ id }) => id)).toEqual(reminders);
});

test('an undo leaves a row alone that somebody else has written in and a sync has brought back', () => {
  app.dispatch(addTask({ id: 't', text: 'Water', dateString: DAY }));
  app.dispatch(addNote({ id: 'n', title: 'Seeds', dateString: DAY }));
  const { tasks, notes } = app.getState();
  app.dispatch(removeTask({ id: 't', dateString: DAY }));
  showTaskDeleteUndoToast(tasks.tasks[DAY][0]);
  app.dispatch(removeNote({ id: 'n', dateString: DAY }));
  showNoteDeleteUndoToast(notes.notes[DAY][0]);
  app.dispatch(setAllTasks({ tasks: { [DAY]: [{ ...tasks.tasks[DAY][0], text: 'Water the roses' }] } }));
  app.dispatch(setAllNotes({ notes: { [DAY]: [{ ...notes.notes[DAY][0], title: 'Seeds and bulbs' }] } }));
  queue.actionPressed();
  queue.actionPressed();

  expect(findLiveTask(app.getState(), 't')?.text).toBe('Water the roses');
  expect(app.getState().notes.notes[DAY]).toMatchObject([{ title: 'Seeds and bulbs' }]);
});

test('a deleted list takes its moved tasks back, on whatever day they are now', () => {
  const garden = { id: 'garden', list: 'Garden', sortKey: 'a5' } as List;
  app.dispatch(addList(garden));
  for (const id of ['kept', 'gone']) app.dispatch(addTask({ id, text: id, dateString: DAY, listId: 'garden' }));
  app.dispatch(setActiveFilter('garden'));
  const snapshot = captureListDeleteSnapshot('garden');
  app.dispatch(deleteList({ id: 'garden' }));
  app.dispatch(updateTask({ id: 'kept', dateString: DAY, newDateString: '2026-12-24', text: 'kept', listId: null }));
  app.dispatch(removeTask({ id: 'gone', dateString: DAY }));
  showListDeleteUndoToast(snapshot, 'move');
  queue.actionPressed();

  expect(app.getState().lists.lists.some(({ id }) => id === 'garden')).toBe(true);
  expect(findLiveTask(app.getState(), 'kept')).toMatchObject({ listId: 'garden', dateString: '2026-12-24' });
  expect(findLiveTask(app.getState(), 'gone')).toBeNull();
  expect(app.getState().nonPersistent.activeFilterId).toBe('garden');
});

test('a deleted list takes its deleted tasks back, but for one that a sync has brought back with a newer text', () => {
  app.dispatch(addList({ id: 'garden', list: 'Garden', sortKey: 'a5' } as List));
  for (const id of ['a', 'b']) app.dispatch(addTask({ id, text: id, dateString: DAY, listId: 'garden' }));
  const [written] = app.getState().tasks.tasks[DAY];
  const snapshot = captureListDeleteSnapshot('garden');
  app.dispatch(deleteList({ id: 'garden' }));
  app.dispatch(removeListTasks({ listId: 'garden' }));
  showListDeleteUndoToast(snapshot, 'deleteTasks');
  app.dispatch(setAllTasks({ tasks: { '2026-12-24': [{ ...written, text: 'newer', dateString: '2026-12-24' }] } }));
  queue.actionPressed();

  const back = Object.values(app.getState().tasks.tasks).flat();
  expect(back.map(({ id, text }) => `${id} ${text}`).sort()).toEqual(['a a', 'b newer']);
});

test('a row is revealed on its day, under a filter that shows it', () => {
  app.dispatch(setActiveFilter('work'));
  revealRow({ id: 'x', dateString: '2026-12-24', listId: null });

  const { app: day, nonPersistent } = app.getState();
  expect(day.selectedDate).toBe('2026-12-24');
  expect(nonPersistent).toMatchObject({ activeFilterId: 10, highlightedTaskId: 'x' });
});
