import { beforeEach, expect, test } from 'vitest';
import { openTestApp, type TestApp } from '../../tests/testApp';
import { openBody } from '../notes/noteBinding';
import { mergeBodies, type StoredBody } from '../notes/storedState';
import { notesSeam } from '../seams/notes';
import { addNote, updateNoteBody } from '../store/notesSlice';
import { readyForNotes } from './noteBodies';
import { getPendingChanges } from './pendingChanges';
import { whenWritesSettled } from './queue';
import type { SyncChange } from './records';
import { applyRemoteChange } from './remoteMerge';

const REF = { id: 'n', dateString: '2026-12-22' };
const EARLIER = '2026-12-22T08:00:00.000Z';
const LATER = '2099-12-22T08:00:00.000Z';

let app: TestApp;
let first: StoredBody;

function written({ body, bodyCrdt }: StoredBody, text: string): StoredBody {
  const note = openBody(bodyCrdt, body);
  return { body: note.applyHtml(`${body}<p>${text}</p>`), bodyCrdt: note.encodedState() };
}

async function receive(body: StoredBody, updatedDate: string): Promise<void> {
  const payload = { ...REF, title: 'List', ...body, bodyCrdtUpdatedAt: updatedDate, updatedDate, createdDate: EARLIER };
  const change: SyncChange = {
    entityType: 'note',
    entityId: 'n',
    operation: 'update',
    payload,
    clientTimestamp: LATER,
  };
  await whenWritesSettled();
  await readyForNotes([change]);
  await applyRemoteChange(change);
}

/** The stored text, and the one that the next push would send. */
async function texts() {
  await whenWritesSettled();
  const [pending] = await getPendingChanges();
  return [(await app.row('notes', 'n')).body, pending?.payload?.body];
}

beforeEach(async () => {
  notesSeam.join({ ...notesSeam.call, loadMerge: async () => mergeBodies });
  app = await openTestApp();
  first = written({ body: '<p>milk</p>', bodyCrdt: '' }, 'bread');
  app.dispatch(addNote({ ...REF, title: 'List', ...first }));
});

test.each([EARLIER, LATER])('the words of both sides stay when the service has a version of %s', async (stamp) => {
  app.dispatch(updateNoteBody({ ...REF, ...written(first, 'mine') }));
  await receive(written(first, 'theirs'), stamp);
  const [row, sent] = await texts();
  expect(row).toMatch(/^<p>milk<\/p><p>bread<\/p>(<p>mine<\/p><p>theirs<\/p>|<p>theirs<\/p><p>mine<\/p>)$/);
  expect(sent).toBe(row);
});

test('a text that is saved before the store has followed a pull leaves standing what that brought', async () => {
  await receive(written(first, 'theirs'), LATER);
  app.dispatch(updateNoteBody({ ...REF, ...written(first, 'mine') }));
  const [row, sent] = await texts();
  expect(row).toContain('<p>theirs</p>');
  expect(row).toContain('<p>mine</p>');
  expect(sent).toBe(row);
});
