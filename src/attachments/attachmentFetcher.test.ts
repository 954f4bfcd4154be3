import { beforeEach, describe, expect, test, vi } from 'vitest';
import { openTestApp, type TestApp } from '../../tests/testApp';
import { getAttachmentById, setAttachmentRemoteId, setAttachmentUploadStatus } from '../db/attachmentRows';
import { getDb } from '../db/connection';
import { setInitialUploadCompleted } from '../db/syncMeta';
import { addTask } from '../store/tasksSlice';
import { ApiError } from '../sync/apiError';
import { AuthManager } from '../sync/authManager';
import {
  bindAttachmentFetcher,
  clearTaskUrlCache,
  ensureRemoteAttachmentsListed,
  evictUrlCache,
  fetchRemoteOriginalFile,
  resolveRemoteOriginalUrl,
  resolveRemoteThumbUrl,
  resolveRemoteVideoUrl,
} from './attachmentFetcher';
import { getDownloadUrls, listRemoteAttachments } from './attachmentsApi';
import { insertAttachment, selectAttachmentsForTask } from './attachmentsSlice';
import { commitPastedFile } from './taskAttachments';

vi.mock('./attachmentsApi', async (original) => ({
  ...(await original<typeof import('./attachmentsApi')>()),
  getDownloadUrls: vi.fn(),
  listRemoteAttachments: vi.fn(),
}));
const urls = vi.mocked(getDownloadUrls);
const listing = vi.mocked(listRemoteAttachments);

const MINUTE = 60_000;
let app: TestApp;
const shown = () => selectAttachmentsForTask(app.getState(), 't');

beforeEach(async () => {
  vi.resetAllMocks();
  vi.useFakeTimers({ toFake: ['Date'], now: 0 });
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  app = await openTestApp();
  await AuthManager.setTokens('access', 'refresh');
  await setInitialUploadCompleted();
  bindAttachmentFetcher(app.store);
  clearTaskUrlCache();
});

describe('an address', () => {
  const thumb = () => resolveRemoteThumbUrl('t', 'a', 'r');
  const in_ = (ms: number) => new Date(ms).toISOString();

  test('is asked for once by all who want it at the same time', async () => {
    urls.mockResolvedValue({ downloadUrl: 'full', thumbnailUrl: 'thumb' });
    expect(await Promise.all([thumb(), thumb(), resolveRemoteVideoUrl('t', 'a', 'r')])).toEqual([
      'thumb',
      'thumb',
      'full',
    ]);
    expect(urls).toHaveBeenCalledTimes(1);
    await resolveRemoteVideoUrl('t', 'a', 'r', { fresh: true });
    expect(urls).toHaveBeenCalledTimes(2);
  });

  test.each([
    { expiresAt: null, usedFor: 10 * MINUTE },
    { expiresAt: 'soon', usedFor: 10 * MINUTE },
    { expiresAt: in_(15 * MINUTE), usedFor: 14 * MINUTE },
    { expiresAt: in_(MINUTE / 2), usedFor: 0 },
  ])('that expires at $expiresAt is used for $usedFor ms', async ({ expiresAt, usedFor }) => {
    urls.mockResolvedValue({ downloadUrl: 'full', thumbnailUrl: 'thumb', expiresAt });
    await thumb();
    vi.setSystemTime(Math.max(0, usedFor - 1));
    await thumb();
    expect(urls).toHaveBeenCalledTimes(usedFor ? 1 : 2);
    vi.setSystemTime(usedFor);
    await thumb();
    expect(urls).toHaveBeenCalledTimes(usedFor ? 2 : 3);
  });

  test('of a file that is gone is not asked for again for five minutes', async () => {
    urls.mockRejectedValue(new ApiError('Gone', 404));
    expect(await fetchRemoteOriginalFile('t', 'a', 'r')).toEqual({ uri: null, gone: true });
    vi.setSystemTime(5 * MINUTE - 1);
    expect(await thumb()).toBeNull();
    expect(urls).toHaveBeenCalledTimes(1);
    evictUrlCache('r');
    expect(await thumb()).toBeNull();
    expect(urls).toHaveBeenCalledTimes(2);
  });

  test('that cannot be had without a connection says nothing of the file', async () => {
    urls.mockRejectedValue(new TypeError('Network request failed'));
    expect(await fetchRemoteOriginalFile('t', 'a', 'r')).toEqual({ uri: null, gone: false });
  });

  test('of a photo leads to its file once that is here', async () => {
    urls.mockResolvedValue({ downloadUrl: 'https://files/a' });
    app.device.files.downloads.set('https://files/a', 'picture');
    expect(await resolveRemoteOriginalUrl('t', 'a', 'photo')).toBe('https://files/a');
    await vi.waitFor(async () =>
      expect(await resolveRemoteOriginalUrl('t', 'a', 'photo')).toMatch(/^file:.+photo\.jpg$/),
    );
  });
});

describe('a listing', () => {
  const photo = { id: 'r', mimeType: 'image/jpeg', hasThumbnail: true, width: 4, height: 3 };

  test('brings what other devices attached', async () => {
    listing.mockResolvedValueOnce([photo, { id: 's', fileName: 'Plan.pdf' }]);
    await ensureRemoteAttachmentsListed('t');
    expect(shown()).toMatchObject([
      { id: 'r', kind: 'image', status: 'remote', remoteUrl: 'r', hasRemoteThumbnail: 1, sortOrder: 0 },
      { id: 's', kind: 'file', originalName: 'Plan.pdf', sortOrder: 1 },
    ]);
    expect(shown()[0]).not.toHaveProperty('deletedAt');
  });

  test('recognises what was sent from here', async () => {
    await app.device.utils.fsWriteFile('/files/own', 'text');
    const own = await commitPastedFile({ taskId: 't', srcPath: '/files/own' });
    await setAttachmentRemoteId(own.id, 'r');
    app.dispatch(insertAttachment(own));
    listing.mockResolvedValue([photo]);
    await ensureRemoteAttachmentsListed('t');
    expect(shown()).toMatchObject([{ id: own.id, kind: 'file', remoteUrl: 'r', hasRemoteThumbnail: 1 }]);
  });

  test('takes away what another device deleted, but not what was confirmed while it was asked for', async () => {
    const addOwn = async (remoteId: string) => {
      await app.device.utils.fsWriteFile('/files/own', 'text');
      const own = await commitPastedFile({ taskId: 't', srcPath: '/files/own' });
      await setAttachmentRemoteId(own.id, remoteId);
      app.dispatch(insertAttachment(own));
      return own.id;
    };
    const confirm = (id: string) => setAttachmentUploadStatus({ id, uploadStatus: 'confirmed' });
    await confirm(await addOwn('deleted'));
    const sending = await addOwn('new');
    listing.mockResolvedValueOnce([photo]);
    // A service half restored from a backup lists too little, and answers for the rest with a plain 404.
    urls.mockRejectedValueOnce(new ApiError('Attachment not found', 404, 'NOT_FOUND'));
    await ensureRemoteAttachmentsListed('t');
    expect(shown()).toHaveLength(3);
    urls.mockRejectedValue(new ApiError('Attachment not found', 404, 'ATTACHMENT_DELETED'));
    listing.mockResolvedValueOnce([photo]);
    await ensureRemoteAttachmentsListed('t');
    expect(shown()).toHaveLength(2);

    listing.mockImplementationOnce(async () => {
      await confirm(sending);
      return [];
    });
    await ensureRemoteAttachmentsListed('t');
    expect(shown()).toMatchObject([{ id: sending }]);
    expect(await app.rows('SELECT id FROM attachments')).toEqual([{ id: sending }]);
    expect([...app.device.files.texts.keys()]).toEqual([`/files/attachments/${sending}`]);
  });

  test('says which files can be had again, once their task is back', async () => {
    urls.mockRejectedValueOnce(new ApiError('Task not found', 404));
    expect(await resolveRemoteThumbUrl('t', 'r', 'r')).toBeNull();
    urls.mockResolvedValue({ downloadUrl: 'full', thumbnailUrl: 'thumb' });
    listing.mockResolvedValue([photo]);
    await ensureRemoteAttachmentsListed('t');
    expect(await resolveRemoteThumbUrl('t', 'r', 'r')).toBe('thumb');
  });

  test('waits until the service has heard of the task', async () => {
    app.dispatch(addTask({ id: 't', text: 'New', dateString: '2026-12-22' } as never));
    expect(await ensureRemoteAttachmentsListed('t')).toBe(false);
    expect(listing).not.toHaveBeenCalled();
    await getDb().run('UPDATE change_log SET synced = 1');
    listing.mockResolvedValue([photo]);
    expect(await ensureRemoteAttachmentsListed('t')).toBe(true);
    expect(shown()).toMatchObject([{ id: 'r' }]);
  });

  test('that arrives after the sign-out is nobody’s', async () => {
    listing.mockImplementation(async () => {
      clearTaskUrlCache();
      return [photo];
    });
    await ensureRemoteAttachmentsListed('t');
    expect([shown(), await getAttachmentById('r')]).toEqual([[], null]);
  });

  test('goes on after a pause when the service has had enough, one task after another', async () => {
    vi.useFakeTimers({ now: 0 });
    const asked: Array<[string, number]> = [];
    listing.mockImplementation(async (taskId) => {
      asked.push([taskId, Date.now()]);
      if (asked.length === 1) throw new ApiError('Too many', 429);
      await new Promise((resolve) => setTimeout(resolve, 1000));
      return [];
    });
    const all = ['a', 'b', 'b', 'c'].map(ensureRemoteAttachmentsListed);
    await vi.advanceTimersByTimeAsync(20_000);
    await Promise.all(all);
    expect(asked).toEqual([
      ['a', 0],
      ['b', 10_000],
      ['c', 11_000],
    ]);
  });
});
