import { expect, test } from 'vitest';
import { openTestApp } from '../../tests/testApp';
import { findLiveTask, revealTask } from './rowReveal';
import { setViewMode } from './sessionSlice';

test('a task shows on its day, also when the notes stood there', async () => {
  const app = await openTestApp({ tasks: [{ id: 'x', text: 'X', dateString: '2026-12-24', sortKey: 'a0' }] });
  app.dispatch(setViewMode('notes'));
  revealTask(findLiveTask(app.getState(), 'x')!);
  expect(app.getState().app.selectedDate).toBe('2026-12-24');
  expect(app.getState().nonPersistent).toMatchObject({ viewMode: 'tasks', highlightedTaskId: 'x' });
});
