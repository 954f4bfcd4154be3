import { beforeEach, expect, test } from 'vitest';
import { openTestApp, type TestApp } from '../../tests/testApp';
import { getAttachmentById, softDeleteAttachment } from '../db/attachmentRows';
import {
  type AttachmentRecord,
  deleteAttachment,
  finalizeAttachment,
  insertAttachment,
  moveDraftAttachmentsToTask,
  pushDraftAttachment,
  releaseAttachment,
  restoreAttachment,
  selectAttachmentCount,
  selectAttachmentsForTask,
  setAttachments,
} from './attachmentsSlice';
import { finishCapture, stageCapture } from './taskAttachments';

let app: TestApp;
beforeEach(async () => {
  app = await openTestApp();
  await app.device.utils.fsWriteFile('/files/taken', '40x30');
});

const shown = () => selectAttachmentsForTask(app.getState(), 't').map(({ id }) => id);
const record = (id: string, sortOrder = 0, createdDate = '2026-01-01') =>
  ({ id, taskId: 't', status: 'ready', sortOrder, createdDate, updatedDate: createdDate }) as AttachmentRecord;

test('a photo that is being prepared outlives a sync', async () => {
  const staged = await stageCapture({ taskId: 't', capturedPath: '/files/taken' });
  app.dispatch(insertAttachment(staged));
  app.dispatch(setAttachments([record('other')]));
  const attachment = await finishCapture(staged);
  app.dispatch(finalizeAttachment({ attachment }));
  expect(selectAttachmentsForTask(app.getState(), 't')).toMatchObject([
    { id: 'other' },
    { id: staged.id, status: 'ready' },
  ]);
  expect(selectAttachmentsForTask(app.getState(), 't')[1]).not.toHaveProperty('previewUri');
});

test.each([{ deleted: true }, { deleted: false }])(
  'the files of a photo that nothing stands for go only with its row (deleted: $deleted)',
  async ({ deleted }) => {
    const staged = await stageCapture({ taskId: 't', capturedPath: '/files/taken' });
    const attachment = await finishCapture(staged);
    if (deleted) await softDeleteAttachment(staged.id);
    app.dispatch(finalizeAttachment({ attachment }));
    await new Promise((resolve) => setTimeout(resolve, 50));
    expect(app.device.files.texts.size).toBe(deleted ? 0 : 3);
    expect(!!(await getAttachmentById(staged.id))).toBe(!deleted);
  },
);

test('while a delete can be undone nothing brings the attachment back', () => {
  app.dispatch(insertAttachment(record('a')));
  app.dispatch(deleteAttachment({ taskId: 't', id: 'a' }));
  app.dispatch(setAttachments([record('a')]));
  app.dispatch(insertAttachment(record('a')));
  expect(shown()).toEqual([]);

  app.dispatch(restoreAttachment({ attachment: record('a'), draftId: null }));
  app.dispatch(restoreAttachment({ attachment: record('a'), draftId: null }));
  expect(shown()).toEqual(['a']);
  app.dispatch(deleteAttachment({ taskId: 't', id: 'a' }));
  app.dispatch(releaseAttachment('a'));
  app.dispatch(setAttachments([record('a')]));
  expect(shown()).toEqual(['a']);
});

test('attachments stand in their order, later ones of the same place after the others', () => {
  for (const added of [record('b', 1), record('a'), record('c', 1), record('early', 1, '2025-01-01')])
    app.dispatch(pushDraftAttachment({ draftId: 't', attachment: added }));
  expect([selectAttachmentCount(app.getState(), 't'), shown()]).toEqual([4, []]);
  app.dispatch(moveDraftAttachmentsToTask({ draftId: 't', realTaskId: 't' }));
  expect(shown()).toEqual(['a', 'early', 'b', 'c']);
});
