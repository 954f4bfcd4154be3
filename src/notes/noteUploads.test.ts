import { beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { nameFailedRequests } from '../../browser/device/network';
import { PASSWORD, request, TestDevice } from '../../service/testDevice';
import { testService } from '../../service/testService';
import { openTestApp, type TestApp } from '../../tests/testApp';
import { commitNoteImageCapture } from '../attachments/noteMedia';
import { loadNoteUploads } from '../db/noteUploads';
import { whenWritesSettled } from '../db/queue';
import { getTodayString } from '../lib/dates';
import { newId } from '../lib/ids';
import { provideDevice } from '../platform/device';
import { addNote, updateNoteBody } from '../store/notesSlice';
import { registerUser } from '../sync/account';
import { syncAndRehydrate } from '../sync/foregroundPass';
import { clearSignOutLatch } from '../sync/sessionEvents';
import { addToClosedNote } from './closedNote';
import { mediaBlockOf } from './mediaBlock';
import { dropNoteUploads, keepNoteUpload, resumeNoteUploads, waitingNoteUploads } from './noteUploads';

const service = testService();
const DAY = getTodayString();
let app: TestApp;
let name: string;
let noteId: string;
let people = 0;

const control = (path: string, body?: unknown, method = 'POST') =>
  request(service.port, method, `/__test/${path}`, body);
const plan = (...answers: unknown[]) => control('answers', { answers });

const signUp = async () => {
  await app.dispatch(registerUser({ email: `${name}@example.com`, password: PASSWORD, username: name })).unwrap();
  await syncAndRehydrate();
};

/** Puts a photo into the note, whose upload has yet to begin. */
async function addPhoto(): Promise<string> {
  await app.device.utils.fsWriteFile('/files/taken', '4032x3024');
  const photo = await commitNoteImageCapture({ capturedPath: '/files/taken' });
  keepNoteUpload(noteId, photo, 'image');
  addToClosedNote(noteId, mediaBlockOf(photo, 'image'));
  await whenWritesSettled();
  return photo.id;
}

/** Nothing that this run of the app knew is known any more. */
const restart = async () => {
  dropNoteUploads();
  await resumeNoteUploads();
};

/** What another phone of the user gets. */
const isThere = async (id: string) => {
  const other = await TestDevice.signIn(service.port, name);
  return (await other.call('GET', `/attachments/note/${noteId}/${id}/download`)).status === 200;
};

beforeAll(nameFailedRequests);
beforeEach(async () => {
  for (const level of ['info', 'warn'] as const) vi.spyOn(console, level).mockImplementation(() => {});
  await plan();
  app = await openTestApp();
  provideDevice({ ...app.device, serviceUrl: `http://localhost:${service.port}/api/v1` });
  clearSignOutLatch();
  dropNoteUploads();
  name = `noter${++people}`;
  noteId = newId();
  app.dispatch(addNote({ id: noteId, dateString: DAY, title: 'Photos' }));
});

test('a photo from before the sign-in reaches the account after it', async () => {
  const id = await addPhoto();
  await resumeNoteUploads();
  expect(await waitingNoteUploads()).toMatchObject([{ id }]);
  await signUp();
  await resumeNoteUploads();
  expect(await isThere(id)).toBe(true);
  expect(await loadNoteUploads()).toEqual([]);
});

test.each([
  { step: 'the announcement', answer: { path: '/attachments/note/upload-url', drop: true } },
  // Its thumbnail is sent as well.
  { step: 'the file', answer: { path: '/files', method: 'PUT', drop: true, times: 2 } },
  { step: 'the confirmation', answer: { path: '/attachments/note/confirm', drop: true } },
  {
    step: 'the answer to the confirmation',
    answer: { path: '/attachments/note/confirm', drop: true, afterwards: true },
  },
  { step: 'room', answer: { path: '/attachments/note/upload-url', status: 413, body: { code: 'STORAGE_FULL' } } },
])(
  'a photo whose upload fails for want of $step is sent at the next start, its bytes once',
  async ({ step, answer }) => {
    await signUp();
    const id = await addPhoto();
    await syncAndRehydrate();
    await plan(answer);
    await resumeNoteUploads();
    expect(await waitingNoteUploads()).toMatchObject([{ id }]);
    await control('requests', undefined, 'DELETE');
    await restart();
    expect(await isThere(id)).toBe(true);
    expect(await loadNoteUploads()).toEqual([]);
    const { data } = await control('requests', undefined, 'GET');
    const announced = data.filter(({ path }: { path: string }) => path === '/attachments/note/upload-url');
    expect(announced).toHaveLength(step.includes('confirmation') ? 0 : 1);
  },
);

test('a photo that was taken out of its note is not sent, and forgotten after a while', async () => {
  await signUp();
  const id = await addPhoto();
  app.dispatch(updateNoteBody({ id: noteId, dateString: DAY, body: '<p></p>', bodyCrdt: '' }));
  await resumeNoteUploads();
  expect(await waitingNoteUploads()).toEqual([]);
  expect(await loadNoteUploads()).toMatchObject([{ id }]);
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 8 * 24 * 60 * 60 * 1000 });
  await resumeNoteUploads();
  vi.useRealTimers();
  expect(await loadNoteUploads()).toEqual([]);
});
