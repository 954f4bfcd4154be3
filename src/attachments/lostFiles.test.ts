import { expect, test, vi } from 'vitest';
import { openTestApp } from '../../tests/testApp';
import { getAttachmentById, insertAttachmentPending, setAttachmentUploadStatus } from '../db/attachmentRows';
import { ensureAttachmentDirs } from './attachmentFiles';
import { recoverAttachments } from './attachmentRecovery';
import { selectAttachmentsForTask, setAttachmentUploadFields } from './attachmentsSlice';
import { forgetLostFiles } from './lostFiles';

test.each([
  { uploadStatus: 'confirmed', names: { fileName: null, thumbName: null } },
  // Its file may only be out of reach for the moment.
  { uploadStatus: 'pending', names: { fileName: 'a.jpg', thumbName: 'a.jpg' } },
])('the names of lost files whose upload is $uploadStatus: $names', async ({ uploadStatus, names }) => {
  vi.spyOn(console, 'info').mockImplementation(() => {});
  const app = await openTestApp();
  const { texts } = app.device.files;
  await ensureAttachmentDirs();
  await insertAttachmentPending({ id: 'a', taskId: 't', sortOrder: 0 });
  texts.set('/files/attachments/_pending/a.jpg', '40x30');
  await recoverAttachments();
  await setAttachmentUploadStatus({ id: 'a', uploadStatus });
  app.dispatch(setAttachmentUploadFields({ taskId: 't', id: 'a', fields: { uploadStatus } }));
  texts.clear();
  await forgetLostFiles('t');
  expect(selectAttachmentsForTask(app.getState(), 't')).toMatchObject([names]);
  expect(await getAttachmentById('a')).toMatchObject(names);
});
