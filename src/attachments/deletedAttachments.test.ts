import { afterEach, beforeAll, beforeEach, describe, expect, test, vi } from 'vitest';
import { WebSocket } from 'ws';
import { requestAsPhonesDo } from '../../browser/device/network';
import { changeOf, PASSWORD, request, TestDevice, taskPayload } from '../../service/testDevice';
import { testService } from '../../service/testService';
import { openSyncedPhone, type SyncedPhone } from '../../tests/syncedPhone';
import { deleteAttachmentWithUndo } from '../daylist/attachmentDeleteUndo';
import { showTaskDeleteUndoToast } from '../daylist/undoStack';
import { countUnsentDeletions, getAttachmentById } from '../db/attachmentRows';
import { newId } from '../lib/ids';
import { findLiveTask } from '../store/rowReveal';
import { logoutUser } from '../sync/account';
import { cancelPendingPush, holdSyncs } from '../sync/syncEngine';
import { WebSocketClient } from '../sync/webSocketClient';
import { _setActiveToastRef, type ToastOperations, type ToastRecord } from '../ui/toast';
import { ensureRemoteAttachmentsListed } from './attachmentFetcher';
import { finalizeAttachment, insertAttachment, selectAttachmentsForTask } from './attachmentsSlice';
import { recoverPendingUploads } from './attachmentUploader';
import { settleDeletedTasks } from './deletedAttachments';
import { sendDeletions } from './sentDeletions';
import { commitPastedFile } from './taskAttachments';

// Follows deleted attachments until they are gone from the phone and from the real local service.

const TODAY = new Date().toLocaleDateString('sv');
const service = testService();
let phone: SyncedPhone;
let users = 0;
let name: string;
let taskId: string;
let toast: ToastRecord;

const plan = (...answers: unknown[]) => request(service.port, 'POST', '/__test/answers', { answers });
const soon = <Result>(check: () => Result) => vi.waitFor(check);

beforeAll(requestAsPhonesDo);
beforeEach(async () => {
  for (const level of ['info', 'warn'] as const) vi.spyOn(console, level).mockImplementation(() => {});
  const show = (record: ToastRecord) => {
    toast = record;
    return 'toast';
  };
  _setActiveToastRef({ show, isLive: () => false } as Partial<ToastOperations> as ToastOperations);
  phone = await openSyncedPhone(`http://localhost:${service.port}/api/v1`);
  name = `deleter${++users}`;
  await phone.signUp(name, PASSWORD);
  taskId = newId();
  phone.dispatch({ type: 'tasks/addTask', payload: { id: taskId, text: 'Print', dateString: TODAY } });
  await phone.syncNow('both');
});
afterEach(async () => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
  phone.stop();
  await plan();
});

async function addFile(): Promise<string> {
  await phone.device.utils.fsWriteFile('/files/own', 'text');
  const onStaged = (staged: Parameters<typeof insertAttachment>[0]) => void phone.dispatch(insertAttachment(staged));
  const attachment = await commitPastedFile({ taskId, srcPath: '/files/own', onStaged });
  phone.dispatch(finalizeAttachment({ attachment }));
  return attachment.id;
}
const sent = (id: string) => soon(async () => expect((await getAttachmentById(id))?.uploadStatus).toBe('confirmed'));
const shown = () => selectAttachmentsForTask(phone.getState(), taskId);
const atService = async () =>
  (await (await TestDevice.signIn(service.port, name)).call('GET', `/attachments/${taskId}`)).data.length;
const filesHere = () => phone.device.files.texts.size;

function deleteFile(id: string): void {
  deleteAttachmentWithUndo({ taskId, attachment: shown().find((attachment) => attachment.id === id)! });
}
function deleteTask(): void {
  const task = findLiveTask(phone.getState(), taskId)!;
  phone.dispatch({ type: 'tasks/removeTask', payload: { id: taskId, dateString: task.dateString } });
  showTaskDeleteUndoToast(task);
}

test.each([
  { when: 'the connection breaks', answer: { drop: true }, isRepeated: true },
  { when: 'the service is overloaded', answer: { status: 503 }, isRepeated: true },
  { when: 'something else answers in its place', answer: { status: 404, body: {} }, isRepeated: true },
  { when: 'another device was faster', answer: { status: 404, body: { code: 'NOT_FOUND' } }, isRepeated: false },
])('when $when, the service hears of a deletion again: $isRepeated', async ({ answer, isRepeated }) => {
  const id = await addFile();
  await sent(id);
  const { remoteUrl } = (await getAttachmentById(id))!;
  await plan({ path: `/attachments/${taskId}/${remoteUrl}`, method: 'DELETE', ...answer });
  deleteFile(id);
  toast.onHide!();
  await soon(async () => expect(await getAttachmentById(id)).toMatchObject({ deletedAt: expect.any(String) }));
  await sendDeletions();
  await soon(async () => expect(await countUnsentDeletions()).toBe(0));
  expect(await atService()).toBe(isRepeated ? 0 : 1);
});

test('a file that found no service goes there as soon as that can be reached again', async () => {
  await plan({ path: '/attachments/upload-url', drop: true });
  const id = await addFile();
  await soon(async () => expect(await getAttachmentById(id)).toMatchObject({ uploadError: expect.any(String) }));
  cancelPendingPush();
  // Nothing is left to sync by now, so only the new connection can start the upload.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 60_000 });
  vi.stubGlobal('WebSocket', WebSocket);
  WebSocketClient.reconnect();
  await sent(id);
});

test('a deletion does not wait longer for having been tried before its time', async () => {
  const id = await addFile();
  await sent(id);
  const { remoteUrl } = (await getAttachmentById(id))!;
  await plan({ path: `/attachments/${taskId}/${remoteUrl}`, method: 'DELETE', drop: true, times: 9 });
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const release = holdSyncs();
  deleteFile(id);
  toast.onHide!();
  await soon(async () => expect(await countUnsentDeletions()).toBe(1));
  for (let tries = 0; tries < 4; tries++) await sendDeletions();
  await plan();
  await vi.advanceTimersByTimeAsync(30_000);
  await soon(async () => expect(await countUnsentDeletions()).toBe(0));
  release();
});

test('in place of a deleted file another one finds room, also while the delete can be undone', async () => {
  const ids: string[] = [];
  for (let count = 0; count < 5; count++) ids.push(await addFile());
  for (const id of ids) await sent(id);
  deleteFile(ids[0]);
  const added = await addFile();
  await soon(async () => expect(await getAttachmentById(added)).toMatchObject({ uploadError: expect.any(String) }));
  expect(await getAttachmentById(added)).toMatchObject({ uploadStatus: 'pending', uploadAttempts: 0 });
  toast.onHide!();
  await sent(added);
  expect([await atService(), shown().length]).toEqual([5, 5]);
});

test('who signs out while a delete can still be undone has deleted the file', async () => {
  const id = await addFile();
  await sent(id);
  deleteFile(id);
  await phone.dispatch(logoutUser()).unwrap();
  expect(await atService()).toBe(0);
});

describe('the files of a deleted task', () => {
  test('stay here while an undo can come, and at the service for who goes on with it', async () => {
    await sent(await addFile());
    deleteTask();
    await phone.syncNow('both');
    await settleDeletedTasks({ isStart: true });
    expect([await atService(), filesHere()]).toEqual([1, 1]);
    toast.action!.onPress();
    await phone.syncNow('both');
    await settleDeletedTasks();
    expect([await atService(), filesHere(), shown().length]).toEqual([1, 1, 1]);

    deleteTask();
    await phone.syncNow('both');
    toast.onHide!();
    await soon(async () => expect([await atService(), filesHere(), shown().length]).toEqual([1, 0, 0]));
  });

  test.each([{ isSent: true }, { isSent: false }])(
    'come back with it when somebody who was offline has gone on with it (sent: $isSent)',
    async ({ isSent }) => {
      if (!isSent) await plan({ path: '/attachments/upload-url', drop: true });
      const id = await addFile();
      if (isSent) await sent(id);
      else
        await soon(async () => expect(await getAttachmentById(id)).toMatchObject({ uploadError: expect.any(String) }));
      const other = await TestDevice.signIn(service.port, name);
      await other.pull();
      deleteTask();
      toast.onHide!();
      await phone.syncNow('both');
      await settleDeletedTasks({ isStart: true });
      expect(filesHere()).toBe(isSent ? 0 : 1);

      const at = new Date(Date.now() + 60_000).toISOString();
      await other.push(
        changeOf('task', taskId, 'update', taskPayload({ text: 'Print two', dateString: TODAY, at }), at),
      );
      await phone.syncNow('both');
      await soon(() => expect(findLiveTask(phone.getState(), taskId)).toMatchObject({ text: 'Print two' }));
      await ensureRemoteAttachmentsListed(taskId);
      await recoverPendingUploads();
      await soon(async () => expect([await atService(), shown().length]).toEqual([1, 1]));
    },
  );

  test('stay when the service keeps the task, since somebody has gone on with it', async () => {
    await sent(await addFile());
    const other = await TestDevice.signIn(service.port, name);
    await other.pull();
    const release = holdSyncs();
    deleteTask();
    toast.onHide!();
    const at = new Date(Date.now() + 60_000).toISOString();
    await other.push(changeOf('task', taskId, 'update', taskPayload({ text: 'Print two', dateString: TODAY, at }), at));
    release();
    await phone.syncNow('both');
    await soon(() => expect(findLiveTask(phone.getState(), taskId)).toMatchObject({ text: 'Print two' }));
    await settleDeletedTasks({ isStart: true });
    expect([await atService(), filesHere(), shown().length]).toEqual([1, 1, 1]);
  });

  test('leave this phone alone when somebody else has deleted it, at the next start', async () => {
    await sent(await addFile());
    const other = await TestDevice.signIn(service.port, name);
    await other.push(changeOf('task', taskId, 'delete', null));
    await phone.syncNow('both');
    await soon(() => expect(findLiveTask(phone.getState(), taskId)).toBeFalsy());
    await settleDeletedTasks();
    expect(filesHere()).toBe(1);
    await settleDeletedTasks({ isStart: true });
    expect([filesHere(), await atService(), await countUnsentDeletions()]).toEqual([0, 1, 0]);
  });
});
