import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { openTestApp, type TestApp } from '../../tests/testApp';
import { pushDraftAttachment } from '../attachments/attachmentsSlice';
import type { Attachment } from '../db/records';
import { pickListForItem } from '../lists/barPick';
import sharing from '../sharing/sharingSlice';
import { setSelectedDate, setTodayDate } from '../store/appDaySlice';
import { setLists } from '../store/listsSlice';
import { armDraftBookmark, setActiveFilter, setTempTaskProps, type TempTask } from '../store/sessionSlice';
import type { RootState } from '../store/state';
import { createDraftSession, type DraftSession } from './draftSession';

const NOW = '2026-03-10T08:00:00.000Z';
const DAY = '2026-03-10';
const LATER = '2026-03-12';

let app: TestApp;
let draft: DraftSession;
let clearComposerText: ReturnType<typeof vi.fn<() => void>>;

async function open(rows = {}, preset: Partial<RootState> = {}) {
  app = await openTestApp(
    {
      lists: [
        { id: 'home', list: 'Home', sortKey: 'Z0' },
        { id: 'shop', list: 'Shop', sortKey: 'b00' },
      ],
      ...rows,
    },
    preset,
  );
  app.dispatch(setTodayDate(DAY));
  app.dispatch(setSelectedDate(DAY));
  clearComposerText = vi.fn<() => void>();
  draft = createDraftSession({ mention: { reset: () => {} }, clearComposerText });
}

beforeEach(() => {
  vi.useFakeTimers({ toFake: ['Date'], now: new Date(NOW) });
});

afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

const session = () => app.getState().nonPersistent;
const carry = (fields: Partial<TempTask>) =>
  app.dispatch(setTempTaskProps(Object.entries(fields).map(([key, value]) => ({ key: key as keyof TempTask, value }))));

/** Submits a task in the composer and returns its id. */
function write(text: string, fields: Partial<TempTask> = {}): string {
  draft.beginComposerSession();
  carry(fields);
  const { id } = session().tempTask;
  draft.submit(text);
  return id as string;
}

test('ten tasks in a row are all stored, each once, the newest first', async () => {
  await open();
  const ids = Array.from({ length: 10 }, (_, index) => write(` task ${index} `));

  const rows = await Promise.all(ids.map((id) => app.row('tasks', id)));
  expect(rows.map(({ text }) => text)).toEqual(ids.map((_, index) => `task ${index}`));
  const keys = rows.map(({ sortKey }) => sortKey as string);
  expect(keys).toEqual([...keys].sort().reverse());
  expect((await app.changes()).map(({ entityId }) => entityId)).toEqual(ids);
  expect(session()).toMatchObject({ composerMenuVisible: false, activeFilterId: 'home' });
});

test('white space files nothing and leaves the session open', async () => {
  await open();
  const id = write(' \n ');
  expect(await app.row('tasks', id)).toEqual({});
  expect(session().composerMenuVisible).toBe(true);
  expect(clearComposerText).not.toHaveBeenCalled();
});

test('written on a past day, a task goes on today and counts from the past day', async () => {
  await open();
  app.dispatch(setSelectedDate('2026-03-08'));
  const id = write('late');
  expect(await app.row('tasks', id)).toMatchObject({ dateString: DAY, firstDueDate: '2026-03-08' });
  expect(app.getState().app.selectedDate).toBe(DAY);
});

test.each([
  {
    reminder: 'an offset preset counts from the submit',
    day: DAY,
    fields: { scheduleOptionId: 'soon', time: '2026-03-10T07:50:00.000Z' },
    time: '2026-03-10T09:00:00.000Z',
  },
  {
    reminder: 'a deleted preset leaves its instant',
    day: LATER,
    fields: { scheduleOptionId: 'gone', time: '2026-03-12T07:50:00.000Z' },
    time: '2026-03-12T07:50:00.000Z',
  },
  {
    reminder: 'a time of today moves onto a later day',
    day: LATER,
    fields: { time: '2026-03-10T15:30:00.000Z' },
    time: '2026-03-12T15:30:00.000Z',
  },
  {
    reminder: 'a time of a later day moves back',
    day: '2026-03-11',
    fields: { time: '2026-03-12T07:00:00.000Z' },
    time: '2026-03-11T07:00:00.000Z',
  },
  {
    reminder: 'a time of day that has passed today comes tomorrow',
    day: DAY,
    fields: { scheduleOptionId: 'morning', time: '2026-03-12T07:00:00.000Z' },
    time: '2026-03-11T07:00:00.000Z',
  },
])('$reminder', async ({ day, fields, time }) => {
  await open({
    schedule_options: [
      { id: 'soon', text: 'In an hour', type: 'offset', offset: 3600 },
      { id: 'morning', text: 'Morning', type: 'atTime', time: '09:00' },
    ],
  });
  app.dispatch(setSelectedDate(day));
  const id = write('call', fields);
  expect((await app.row('tasks', id)).time).toBe(time);
  expect(app.device.alarmList.pending()).toMatchObject([{ id, text: 'call', time }]);
});

test('a list deleted elsewhere while the task is written gives way to the first one, and its people go', async () => {
  await open();
  draft.beginComposerSession();
  carry({ listId: 'shop', assigneeUserIds: ['u1'] });
  app.dispatch(setLists(app.getState().lists.lists.filter(({ id }) => id !== 'shop')));
  const { id } = session().tempTask;
  draft.submit('Bread');
  expect(await app.row('tasks', id as string)).toMatchObject({ listId: 'home', assigneeUserIds: null });
  expect(session().activeFilterId).toBe('home');
});

test('what is written under All stays out of the lists of others, also by who has no other', async () => {
  const shared = { ...sharing(undefined, { type: '' }), roleByResourceId: { home: 'editor' } } as RootState['sharing'];
  const mark = { id: 'mark', label: 'Later', dateString: DAY, sortKey: 'a1', createdDate: NOW, updatedDate: NOW };
  await open({ bookmarks: [mark] }, { sharing: shared });
  const [first] = app.getState().lists.lists.filter(({ id }) => id !== 'home');
  expect(await app.row('tasks', write('A ring'))).toMatchObject({ listId: first.id });

  app.dispatch(setLists(app.getState().lists.lists.filter(({ id }) => id === 'home')));
  draft.beginComposerSession();
  app.dispatch(armDraftBookmark('mark'));
  const id = session().tempTask.id as string;
  draft.submit('A card');
  const task = await app.row('tasks', id);
  expect(task.listId).toBeNull();
  expect(task.sortKey! > 'a1').toBe(true);
  expect(session().activeFilterId).toBeNull();
});

test('the return key that comes before the session has opened files under what is shown, not where the last task went', async () => {
  await open();
  app.dispatch(setActiveFilter('shop'));
  write('Bread');
  app.dispatch(setActiveFilter(null));
  const { id } = session().tempTask;
  draft.submit('Call Ona');
  expect(await app.row('tasks', id as string)).toMatchObject({ listId: 'home' });
});

test('the attachments go with the task, and the next draft starts without them', async () => {
  await open();
  draft.beginComposerSession();
  const id = session().tempTask.id as string;
  app.dispatch(pushDraftAttachment({ draftId: id, attachment: photoOf(id) }));
  draft.submit('with a photo');

  expect(app.getState().attachments).toMatchObject({ byTaskId: { [id]: [{ id: 'photo' }] }, draftByDraftId: {} });
  expect(session().tempTask.id).not.toBe(id);
});

test('under an armed bookmark the task stands right below it, and the filter stays', async () => {
  await open({
    bookmarks: [{ id: 'mark', label: 'Later', dateString: DAY, sortKey: 'a1', createdDate: NOW, updatedDate: NOW }],
    tasks: [
      { id: 'above', text: 'above', dateString: DAY, sortKey: 'a0' },
      { id: 'below', text: 'below', dateString: DAY, sortKey: 'a2' },
    ],
  });
  draft.beginComposerSession();
  app.dispatch(armDraftBookmark('mark'));
  const id = session().tempTask.id as string;
  draft.submit('between');

  const { sortKey } = await app.row('tasks', id);
  expect(sortKey! > 'a1' && sortKey! < 'a2').toBe(true);
  expect(session().activeFilterId).toBeNull();
});

test('a refused task keeps its text, its list and the session', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  await open({}, { sharing: { ...sharing(undefined, { type: '' }), roleByResourceId: { shop: 'viewer' } } });
  app.dispatch(setActiveFilter('shop'));
  draft.beginComposerSession();
  const { id } = session().tempTask;
  draft.submit('not allowed');

  expect(await app.row('tasks', id as string)).toEqual({});
  expect(clearComposerText).not.toHaveBeenCalled();
  expect(session()).toMatchObject({ composerMenuVisible: true, tempTask: { id, listId: 'shop' } });
});

const photoOf = (taskId: string) =>
  ({ id: 'photo', taskId, status: 'ready', sortOrder: 0, createdDate: NOW }) as Attachment;

const CHOSEN = {
  list: () => void pickListForItem(app.store, { id: 'shop' }),
  people: () => carry({ listId: 'shop', assigneeUserIds: ['ona'] }),
  reminder: () => carry({ listId: 'shop', time: '2026-03-10T15:30:00.000Z' }),
};

describe.each(Object.keys(CHOSEN) as Array<keyof typeof CHOSEN>)('a draft with a chosen %s', (chosen) => {
  test.each([
    { left: 'with text', text: 'half a thought', hasPhoto: false, isKept: true },
    { left: 'with a photo alone', text: '', hasPhoto: true, isKept: true },
    { left: 'empty', text: ' ', hasPhoto: false, isKept: false },
  ])('closed $left: kept $isKept', async ({ text, hasPhoto, isKept }) => {
    await open();
    draft.beginComposerSession();
    const id = session().tempTask.id!;
    if (hasPhoto) app.dispatch(pushDraftAttachment({ draftId: id, attachment: photoOf(id) }));
    CHOSEN[chosen]();
    const { tempTask } = session();
    draft.close(text);
    draft.beginComposerSession();
    if (isKept) expect(session().tempTask).toEqual(tempTask);
    else expect(session().tempTask).toMatchObject({ id, listId: 'home', time: null, assigneeUserIds: [] });
  });
});

test('a list that nobody chose follows the filter', async () => {
  await open();
  draft.beginComposerSession();
  draft.close('half a thought');
  app.dispatch(setActiveFilter('shop'));
  draft.beginComposerSession();
  expect(session().tempTask.listId).toBe('shop');
});

test('a chosen list that is gone takes its people along', async () => {
  await open();
  draft.beginComposerSession();
  carry({ listId: 'shop', assigneeUserIds: ['ona'] });
  draft.close('half a thought');
  app.dispatch(setLists(app.getState().lists.lists.filter(({ id }) => id !== 'shop')));
  draft.beginComposerSession();
  expect(session().tempTask).toMatchObject({ listId: 'home', assigneeUserIds: [] });
});
