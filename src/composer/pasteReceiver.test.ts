import { beforeEach, expect, test, vi } from 'vitest';
import { openTestApp, type TestApp } from '../../tests/testApp';
import { ensureAttachmentDirs } from '../attachments/attachmentFiles';
import {
  moveDraftAttachmentsToTask,
  selectAttachmentsForTask,
  selectDraftAttachments,
} from '../attachments/attachmentsSlice';
import { initI18n } from '../i18n/i18n';
import { addTask } from '../store/tasksSlice';
import { toast } from '../ui/toast';
import { createPasteReceiver, type PasteSituation } from './pasteReceiver';

let app: TestApp;
let situation: PasteSituation;
const recover = vi.fn();
const told = () =>
  vi
    .mocked(toast.info)
    .mock.calls.concat(vi.mocked(toast.error).mock.calls)
    .map(([title]) => title);
const added = () => selectDraftAttachments(app.getState(), 'd').map(({ kind, status }) => `${kind} ${status}`);
const pendingFiles = () => [...app.device.files.texts.keys()].filter((path) => path.includes('_pending'));

beforeEach(async () => {
  initI18n('en');
  vi.spyOn(console, 'error').mockImplementation(() => {});
  for (const kind of ['info', 'error'] as const) vi.spyOn(toast, kind).mockReset().mockReturnValue('');
  recover.mockReset();
  app = await openTestApp();
  await ensureAttachmentDirs();
  situation = { target: { id: 'd', isDraft: true }, isViewer: false, room: 5, recover };
});

/** Puts files with these contents on the clipboard. A picture's content begins with its size. */
function copied(...contents: string[]): void {
  const items = contents.map((text, index) => {
    const path = `/files/attachments/_pending/copy${index}`;
    app.device.files.texts.set(path, text);
    const isText = text === 'text';
    return {
      path,
      mimeType: isText ? 'text/plain' : 'image/png',
      originalName: null,
      sizeBytes: Number.parseInt(text, 10),
    };
  });
  app.device.utils.readClipboardMedia = async () => JSON.stringify(items);
}
const paste = (suppressedText = '') => createPasteReceiver(() => situation)({ suppressedText });

test('text without media goes into the field after all', async () => {
  await paste('Milk');
  expect(recover).toHaveBeenCalledTimes(1);
  expect([added(), told()]).toEqual([[], []]);
});

test('what a full phone cannot take is named, and text that came with it goes into the field', async () => {
  app.device.utils.readClipboardMedia = () => Promise.reject(new DOMException('', 'QuotaExceededError'));
  await paste('Milk');
  expect([recover.mock.calls.length, told()]).toEqual([1, ["Couldn't attach pasted item"]]);
});

test.each([
  { room: 5, contents: ['40x30', 'text'], adds: ['image ready', 'file ready'], says: [] },
  {
    room: 2,
    contents: ['1x1', '2x1', '3x1', '4x1'],
    adds: ['image ready', 'image ready'],
    says: ['Added 2 of 4 — 5 attachment limit'],
  },
  { room: 0, contents: ['1x1'], adds: [], says: ['Max photos reached'] },
  { room: 5, contents: ['62914560x1', '3x1'], adds: ['image ready'], says: ['File too large. Max 50 MB.'] },
  { room: 5, contents: ['broken', '3x1'], adds: ['image ready'], says: ["Couldn't attach pasted item"] },
])('with room for $room the paste of $contents adds $adds', async ({ room, contents, adds, says }) => {
  copied(...contents);
  situation.room = room;
  await paste();
  expect([added(), told()]).toEqual([adds, says]);
  // A picture that could not be read leaves its source file behind, and a row that is marked as failed.
  expect(pendingFiles()).toHaveLength(contents.includes('broken') ? 1 : 0);
});

test('what is left when the session ends is removed, and a second paste meanwhile is dropped', async () => {
  copied('1x1', '2x1');
  app.store.subscribe(() => {
    if (added().includes('image ready')) situation.target = null;
  });
  const receive = createPasteReceiver(() => situation);
  const first = receive({});
  await receive({ suppressedText: 'Milk' });
  expect(recover).not.toHaveBeenCalled();
  await first;
  expect([added(), pendingFiles()]).toEqual([['image ready'], []]);
});

test('a task that is sent off during a paste gets all of it, and the next one nothing', async () => {
  const sendOff = () => {
    app.dispatch(addTask({ id: 'd', text: 'Fence', dateString: '2026-12-22' } as never));
    app.dispatch(moveDraftAttachmentsToTask({ draftId: 'd', realTaskId: 'd' }));
    situation = { ...situation, target: { id: 'next', isDraft: true } };
  };
  copied('1x1', '2x1');
  const { readClipboardMedia } = app.device.utils;
  app.device.utils.readClipboardMedia = async (dir) => {
    sendOff();
    return readClipboardMedia(dir);
  };
  await paste();
  expect(selectAttachmentsForTask(app.getState(), 'd').map(({ status }) => status)).toEqual(['ready', 'ready']);
  expect(app.getState().attachments.draftByDraftId).toEqual({});
});
