import { expect, test } from 'vitest';
import { openTestApp } from '../../tests/testApp';
import { findLiveTask, revealTask } from './rowReveal';
import { setListReorderMode, setViewMode, setYearlyCalendarVisible } from './sessionSlice';

test('a task shows on its day, whatever covered that', async () => {
  const app = await openTestApp({ tasks: [{ id: 'x', text: 'X', dateString: '2026-12-24', sortKey: 'a0' }] });
  app.dispatch(setViewMode('notes'));
  app.dispatch(setYearlyCalendarVisible(true));
  app.dispatch(setListReorderMode(true));
  revealTask(findLiveTask(app.getState(), 'x')!);
  expect(app.getState().app.selectedDate).toBe('2026-12-24');
  expect(app.getState().nonPersistent).toMatchObject({
    viewMode: 'tasks',
    yearlyCalendarVisible: false,
    listReorderMode: false,
    highlightedTaskId: 'x',
  });
});
