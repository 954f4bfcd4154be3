import { expect, test } from 'vitest';
import { openTestApp, type TestApp } from '../../tests/testApp';
import { selectAttachmentsForTask } from '../attachments/attachmentsSlice';
import { applyRemoteChange } from '../db/remoteMerge';
import { openTaskCounts } from '../lists/barCounts';
import { setSharingState } from '../sharing/sharingSlice';
import { addTask } from '../store/tasksSlice';
import { rehydrateFromDatabase } from '../sync/rehydrate';

const DAY = '2026-12-23';
const AT = '2026-12-22T08:00:00.000Z';
/** Names of properties that every plain object inherits. */
const NAMES = ['constructor', '__proto__', 'toString', 'hasOwnProperty'];

const tablesOf = ({ getState }: TestApp) => {
  const { tasks, notes, bookmarks, attachments, sharing, unseen, nonPersistent, notifications } = getState();
  return {
    tasks: tasks.tasks,
    notes: notes.notes,
    bookmarks: bookmarks.bookmarks,
    attachments: attachments.byTaskId,
    drafts: attachments.draftByDraftId,
    held: attachments.held,
    roles: sharing.roleByResourceId,
    shared: sharing.sharedResourceIds,
    unseen: unseen.byId,
    completed: nonPersistent.sessionCompletedTasks,
    pending: notifications.pending,
  };
};

test('ids that every object knows find nothing that is not theirs', async () => {
  const row = (id: string) => ({ id, text: id, listId: id, dateString: DAY, createdDate: AT, updatedDate: AT });
  const app = await openTestApp({ tasks: NAMES.map(row) });
  const withPrototype = () =>
    Object.entries(tablesOf(app)).filter(([, table]) => Object.getPrototypeOf(table) !== null);

  expect(withPrototype()).toEqual([]);
  const tasks = app.getState().tasks.tasks[DAY];
  expect(tasks.map(({ id }) => selectAttachmentsForTask(app.getState(), id))).toEqual(NAMES.map(() => []));
  expect(Object.values(openTaskCounts(tasks, []).byList)).toEqual(NAMES.map(() => 1));

  app.dispatch(setSharingState({ ownedShares: [], invites: [], sharedWithMe: [], lastFetchedAt: 1 }));
  app.dispatch(addTask({ id: 'own', text: 'Own', dateString: DAY } as Parameters<typeof addTask>[0]));
  await rehydrateFromDatabase(app.store);
  expect(withPrototype()).toEqual([]);
});

test.each(NAMES)('a list that a peer calls %s is not taken in', async (entityId) => {
  const app = await openTestApp();
  const payload = { list: 'Trap', color: '#111111' };
  await applyRemoteChange({ entityType: 'list', entityId, operation: 'update', payload, clientTimestamp: AT });
  expect(await app.rows("SELECT id FROM lists WHERE list = 'Trap'")).toEqual([]);
});
