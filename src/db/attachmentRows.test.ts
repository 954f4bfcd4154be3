import { beforeEach, expect, test } from 'vitest';
import { openTestDatabase, type TestDatabase } from '../../tests/testDatabase';
import { attachmentKindOf, isFile, isPhoto, isVideo } from './attachmentKinds';
import {
  getNextAttachmentSortOrder,
  insertAttachmentPending,
  insertFileAttachmentReady,
  loadUnsentAttachments,
  setAttachmentUploadStatus,
  softDeleteAttachment,
  updateAttachmentReady,
  upsertRemoteAttachment,
} from './attachmentRows';
import { moveUnsentFiles } from './unsentFiles';

let db: TestDatabase;
beforeEach(async () => {
  db = await openTestDatabase();
});

const addFile = (id: string, sortOrder = 0) =>
  insertFileAttachmentReady({
    id,
    taskId: 't',
    sortOrder,
    fileName: `${id}.pdf`,
    originalName: 'Plan.pdf',
    mimeType: 'application/pdf',
    fileSize: 10,
  });
const listed = {
  id: 'remote',
  taskId: 't',
  mimeType: 'video/mp4',
  fileName: 'Trip.mp4',
  hasThumbnail: true,
  width: 640,
};

test.each([
  ['IMAGE/PNG', 'image'],
  ['video/mp4', 'video'],
  ['application/octet-stream', 'file'],
  [undefined, 'file'],
])('%s is of kind %s', (mimeType, kind) => {
  expect(attachmentKindOf(mimeType)).toBe(kind);
});

test('a record without a kind is a photo, one of an unknown kind a file, none is nothing', () => {
  const kinds = (record: { kind?: string } | null) => [isPhoto(record), isVideo(record), isFile(record)];
  expect(kinds({})).toEqual([true, false, false]);
  expect(kinds({ kind: 'audio' })).toEqual([false, false, true]);
  expect(kinds(null)).toEqual([false, false, false]);
});

test('the next position follows the last living attachment', async () => {
  expect(await getNextAttachmentSortOrder('t')).toBe(0);
  await addFile('a', 0);
  await addFile('b', 3);
  await addFile('c', 5);
  await softDeleteAttachment('c');
  expect(await getNextAttachmentSortOrder('t')).toBe(4);
});

test('a finished capture keeps the name that it was given first', async () => {
  await insertAttachmentPending({ id: 'a', taskId: 't', sortOrder: 0, originalName: 'Morning.mp4' });
  await updateAttachmentReady({ id: 'a', fileName: 'a.mp4', thumbName: 'a.jpg', mimeType: 'video/mp4', fileSize: 5 });
  expect(await db.row('attachments', 'a')).toMatchObject({
    kind: 'image',
    status: 'ready',
    originalName: 'Morning.mp4',
  });
});

test('upload states keep the time of the upload, clear the error and count attempts', async () => {
  await addFile('a');
  await setAttachmentUploadStatus({ id: 'a', uploadStatus: 'pending', uploadError: 'offline', bumpAttempts: true });
  await setAttachmentUploadStatus({ id: 'a', uploadStatus: 'uploading', uploadedAt: '2026-03-01', bumpAttempts: true });
  expect(await db.row('attachments', 'a')).toMatchObject({ uploadAttempts: 2, uploadError: null });
  expect(await loadUnsentAttachments()).toMatchObject([{ id: 'a' }]);

  await setAttachmentUploadStatus({ id: 'a', uploadStatus: 'confirmed', resetAttempts: true, bumpAttempts: true });
  expect(await db.row('attachments', 'a')).toMatchObject({ uploadAttempts: 0, uploadedAt: '2026-03-01' });
  expect(await loadUnsentAttachments()).toEqual([]);
});

test('a listed attachment is stored once and fills in what was missing', async () => {
  expect(await upsertRemoteAttachment({ ...listed, width: 640.5 })).toBe('remote');
  expect(await db.row('attachments', 'remote')).toMatchObject({ kind: 'video', status: 'remote', width: null });
  await upsertRemoteAttachment(listed);
  expect(await db.rows('SELECT id, width, originalName FROM attachments')).toEqual([
    { id: 'remote', width: 640, originalName: 'Trip.mp4' },
  ]);
});

test('the listing of a file sent from here keeps its kind and its id', async () => {
  await addFile('local');
  await db.run("UPDATE attachments SET remoteUrl = 'remote', uploadStatus = 'confirmed', width = 100");
  expect(await upsertRemoteAttachment(listed)).toBe('local');
  expect(await db.rows('SELECT id, kind, width, hasRemoteThumbnail FROM attachments')).toEqual([
    { id: 'local', kind: 'file', width: 100, hasRemoteThumbnail: 1 },
  ]);
});

test('a deleted attachment does not come back with the next listing', async () => {
  await addFile('local');
  await db.run("UPDATE attachments SET remoteUrl = 'remote'");
  await softDeleteAttachment('local');
  expect(await upsertRemoteAttachment(listed)).toBeNull();
  expect(await db.rows('SELECT id FROM attachments')).toEqual([{ id: 'local' }]);
});

test('how an upload ends says nothing of a file that has gone to another task meanwhile', async () => {
  await addFile('a');
  await setAttachmentUploadStatus({ id: 'a', taskId: 't', uploadStatus: 'uploading' });
  await moveUnsentFiles('task', 't', 'own');
  await setAttachmentUploadStatus({ id: 'a', taskId: 't', uploadStatus: 'confirmed' });
  expect(await loadUnsentAttachments()).toMatchObject([{ id: 'a', taskId: 'own', uploadStatus: null }]);
});
