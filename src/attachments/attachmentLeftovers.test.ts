import { beforeEach, expect, test, vi } from 'vitest';
import { openTestApp, type TestApp } from '../../tests/testApp';
import { insertFileAttachmentReady } from '../db/attachmentRows';
import { getDb } from '../db/connection';
import { newId } from '../lib/ids';
import { setTempTaskProps } from '../store/sessionSlice';
import { ensureAttachmentDirs } from './attachmentFiles';
import { removeLeftovers } from './attachmentLeftovers';
import { pushDraftAttachment } from './attachmentsSlice';
import { mintNoteAttachmentId } from './noteMediaMeta';
import { commitPastedFile } from './taskAttachments';

const row = { dateString: '2026-12-22', createdDate: '2026-12-22', updatedDate: '2026-12-22' };
const [inNote, inDeletedNote, waiting] = [newId(), newId(), newId()];
/** The null character comes from a PDF that the text was copied from. */
const body = (id: string) => `<p>Of\0ce plan</p><img data-attachment-id="${id}" src="">`;
let app: TestApp;
let files: Map<string, string>;

beforeEach(async () => {
  vi.spyOn(console, 'info').mockImplementation(() => {});
  app = await openTestApp({
    tasks: [{ ...row, id: 't', text: 'Task' }],
    notes: [
      { ...row, id: 'n', title: 'Note', body: body(inNote) },
      { ...row, id: 'd', title: 'Deleted', body: body(inDeletedNote), deletedAt: row.updatedDate },
    ],
  });
  files = app.device.files.texts;
  await ensureAttachmentDirs();
});

/** Adds a file attachment as if an earlier run of the app had left it. */
async function addOld(taskId: string): Promise<string> {
  const id = newId();
  files.set(`/files/attachments/${id}.txt`, 'text');
  await insertFileAttachmentReady({ id, taskId, sortOrder: 0, fileName: `${id}.txt` });
  return id;
}
const left = () => [...files.keys()].map((path) => path.replace(/.*\/|\..*/g, '')).sort();

test('what belongs to a task, a note or a draft stays, and so does what is just being added', async () => {
  const ofTask = await addOld('t');
  const [ofDraft, ofParked] = [await addOld('draft'), await addOld('other draft')];
  app.dispatch(setTempTaskProps([{ key: 'id', value: 'draft' }]));
  const [attachment] = await app.rows(`SELECT * FROM attachments WHERE id = '${ofParked}'`);
  app.dispatch(pushDraftAttachment({ draftId: 'other draft', attachment: attachment as never }));
  for (const id of [inNote, inDeletedNote, waiting]) files.set(`/files/attachments/thumbs/${id}.jpg`, 'picture');
  await getDb().run("INSERT INTO feed_meta (key, value) VALUES (?, '')", [`noteUpload:${waiting}`]);
  await app.device.utils.fsWriteFile('/files/pasted', 'text');
  const own = await commitPastedFile({ taskId: 'new draft', srcPath: '/files/pasted' });
  const { attachmentId } = mintNoteAttachmentId();
  files.set(`/files/attachments/${attachmentId}.jpg`, 'picture');

  const gone = await addOld('gone draft');
  files.set(`/files/attachments/${newId()}.jpg`, 'picture');
  files.set(`/files/attachments/origin-thumbs/${newId()}.jpg`, 'picture');
  await removeLeftovers();
  const kept = [ofTask, ofDraft, ofParked, inNote, inDeletedNote, waiting, own.id, attachmentId];
  expect(left()).toEqual(kept.sort());
  expect(await app.rows(`SELECT 1 FROM attachments WHERE id = '${gone}'`)).toEqual([]);
});
