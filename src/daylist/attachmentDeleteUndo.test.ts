import { beforeEach, describe, expect, test, vi } from 'vitest';
import { openTestApp, type TestApp } from '../../tests/testApp';
import {
  type AttachmentRecord,
  finalizeAttachment,
  insertAttachment,
  pushDraftAttachment,
  removeAttachmentPlaceholder,
  selectAttachmentsForTask,
  selectDraftAttachments,
} from '../attachments/attachmentsSlice';
import { commitCapture, pickAndCommitFile, stageCapture } from '../attachments/taskAttachments';
import { getAttachmentById, updateAttachmentFailed, upsertRemoteAttachment } from '../db/attachmentRows';
import { initI18n } from '../i18n/i18n';
import { toast } from '../ui/toast';
import { deleteAttachmentWithUndo } from './attachmentDeleteUndo';

const TASK = { id: 't', text: 'Print', dateString: '2026-12-22' };
let app: TestApp;
let told: any;

async function openWith(tasks = [TASK]) {
  app = await openTestApp({ tasks });
}

beforeEach(async () => {
  initI18n('en');
  vi.spyOn(toast, 'isLive').mockReturnValue(false);
  vi.spyOn(toast, 'show').mockImplementation((record) => {
    told = record;
    return record.id!;
  });
  await openWith();
});

async function addPhoto(): Promise<AttachmentRecord> {
  await app.device.utils.fsWriteFile('/files/taken', '40x30');
  return commitCapture({ taskId: 't', capturedPath: '/files/taken' });
}
const onTask = () => selectAttachmentsForTask(app.getState(), 't').map(({ id }) => id);
const onDraft = () => selectDraftAttachments(app.getState(), 't').map(({ id }) => id);
const released = () => vi.waitFor(() => expect(app.getState().attachments.held).toEqual({}));

test.each([
  { when: 'with the toast', end: () => told.onHide() },
  { when: 'when the app is put aside', end: () => app.device.act.setLifecycle('background') },
])('a deleted photo goes for good $when, and its files with it', async ({ end }) => {
  const photo = await addPhoto();
  app.dispatch(insertAttachment(photo));
  deleteAttachmentWithUndo({ taskId: 't', attachment: photo });
  expect(onTask()).toEqual([]);
  expect(told).toMatchObject({ title: 'Photo deleted', message: 'Print', icon: 'trash' });
  expect(app.device.files.texts.size).toBe(3);

  end();
  await released();
  expect(await getAttachmentById(photo.id)).toMatchObject({ deletedAt: expect.any(String) });
  await vi.waitFor(() => expect(app.device.files.texts.size).toBe(0));
});

test('undo brings back a photo that only the service has', async () => {
  await upsertRemoteAttachment({ id: 'r', taskId: 't', mimeType: 'image/jpeg' });
  const photo = (await getAttachmentById('r')) as AttachmentRecord;
  app.dispatch(insertAttachment(photo));
  deleteAttachmentWithUndo({ taskId: 't', attachment: photo });
  told.action.onPress();
  await released();
  expect(onTask()).toEqual(['r']);
  expect(await getAttachmentById('r')).toMatchObject({ deletedAt: null });
});

test.each([
  { when: 'it is still being written', tasks: [], back: [[], ['photo']] },
  { when: 'it has become a task', tasks: [TASK], back: [['photo'], []] },
])('a photo deleted from a draft returns to it when $when', async ({ tasks, back }) => {
  await openWith(tasks);
  const photo = await addPhoto();
  app.dispatch(pushDraftAttachment({ draftId: 't', attachment: photo }));
  deleteAttachmentWithUndo({ draftId: 't', attachment: photo });
  expect(told.message).toBeUndefined();
  told.action.onPress();
  await released();
  expect([onTask(), onDraft()]).toEqual(back.map((ids) => ids.map(() => photo.id)));
});

test('what could not be prepared does not come back', async () => {
  const photo = await addPhoto();
  app.dispatch(insertAttachment(photo));
  deleteAttachmentWithUndo({ taskId: 't', attachment: photo });
  await updateAttachmentFailed(photo.id);
  told.action.onPress();
  await released();
  expect(onTask()).toEqual([]);
});

describe('a file that is deleted while it is still being copied', () => {
  /** Picks a file, deletes it during the copy, and then does what `after` says before the copy is complete. */
  async function deleteAmidCopy(after: () => void): Promise<AttachmentRecord> {
    const { pickers, utils } = app.device;
    pickers.pickDocuments = async () => [{ uri: 'picked:1', name: 'Plan.pdf', type: null, size: 4 }];
    pickers.keepLocalCopies = async () => {
      deleteAttachmentWithUndo({ taskId: 't', attachment: selectAttachmentsForTask(app.getState(), 't')[0] });
      after();
      await released();
      await utils.fsWriteFile('/files/copy', 'plan');
      return [{ status: 'success', localUri: 'file:///files/copy' }];
    };
    const onStaged = (staged: AttachmentRecord) => void app.dispatch(insertAttachment(staged));
    const attachment = (await pickAndCommitFile({ taskId: 't', onStaged }))!;
    app.dispatch(finalizeAttachment({ attachment }));
    return attachment;
  }

  test('does not come back', async () => {
    const { id } = await deleteAmidCopy(() => told.onHide());
    await vi.waitFor(async () => expect([await getAttachmentById(id), app.device.files.texts.size]).toEqual([null, 0]));
  });

  test('is there at once after an undo', async () => {
    const { id } = await deleteAmidCopy(() => told.action.onPress());
    expect(selectAttachmentsForTask(app.getState(), 't')).toMatchObject([{ id, status: 'ready' }]);
  });
});

test('undo brings back no placeholder of what could not be prepared just now', async () => {
  await app.device.utils.fsWriteFile('/files/taken', '40x30');
  const photo = await stageCapture({ taskId: 't', capturedPath: '/files/taken' });
  app.dispatch(insertAttachment(photo));
  deleteAttachmentWithUndo({ taskId: 't', attachment: photo });
  app.dispatch(removeAttachmentPlaceholder({ id: photo.id, ownerId: 't' }));
  told.action.onPress();
  await new Promise((resolve) => setTimeout(resolve, 50));
  expect([onTask(), await getAttachmentById(photo.id)]).toMatchObject([[], { status: 'pending', deletedAt: null }]);
});

test('what is not shown is not deleted', async () => {
  told = null;
  deleteAttachmentWithUndo({ taskId: 't', attachment: await addPhoto() });
  expect([told, app.getState().attachments.held]).toEqual([null, {}]);
});
