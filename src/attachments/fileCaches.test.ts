import { beforeEach, expect, test, vi } from 'vitest';
import { nodeDevice } from '../../tests/nodeDevice';
import { noAnswer } from '../lib/inTime';
import { provideDevice } from '../platform/device';
import { AuthManager } from '../sync/authManager';
import {
  clearAttachmentCache,
  ensureCachedAttachment,
  getCachedAttachmentUri,
  seedCacheFromLocalFile,
} from './attachmentCache';
import { avatarKey, clearAvatarCache, invalidateAvatar, resolveAvatarUri } from './avatarCache';

const FOLDER = '/files/attachments/remote-cache';
const MIB = 2 ** 20;

let device: ReturnType<typeof nodeDevice>;
let files: Map<string, string>;
const downloads = () => vi.mocked(device.utils.fsDownloadFile);

beforeEach(async () => {
  device = nodeDevice();
  provideDevice(device);
  files = device.files.texts;
  for (const name of ['a', 'b', 'c']) device.files.downloads.set(`https://files/${name}`, name);
  device.utils.fsDownloadFile = vi.fn(device.utils.fsDownloadFile);
  await clearAttachmentCache();
  await clearAvatarCache();
});

test('a file that several ask for is downloaded once, and again when it has gone', async () => {
  const ask = () => ensureCachedAttachment('a', 'https://files/a', '.PDF');
  expect(await Promise.all([ask(), ask()])).toEqual([`file://${FOLDER}/a.pdf`, `file://${FOLDER}/a.pdf`]);
  expect(await ask()).toBe(`file://${FOLDER}/a.pdf`);
  expect(downloads()).toHaveBeenCalledTimes(1);

  files.delete(`${FOLDER}/a.pdf`);
  expect(await getCachedAttachmentUri('a')).toBeNull();
  expect(await ask()).not.toBeNull();
});

test('a file that cannot be looked for just now is there again later, without a download', async () => {
  const uri = await ensureCachedAttachment('a', 'https://files/a');
  vi.spyOn(device.utils, 'fsExists').mockRejectedValueOnce(noAnswer('Busy'));
  expect([await getCachedAttachmentUri('a'), await getCachedAttachmentUri('a')]).toEqual([null, uri]);
});

test.each(['tar.gz', 'a/../../b', 'abcdefghi', undefined])('the extension %s is none', async (extension) => {
  expect(await ensureCachedAttachment('a', 'https://files/a', extension)).toBe(`file://${FOLDER}/a.jpg`);
});

test.each(['../a', '..', 'a\\b', '', null])('nothing is kept under %o', async (key) => {
  expect(await ensureCachedAttachment(key, 'https://files/a')).toBeNull();
  expect(await seedCacheFromLocalFile(key, '/files/own')).toBeNull();
  expect(files.size).toBe(0);
});

test('a download that broke is no file, also after a restart', async () => {
  device.utils.fsDownloadFile = async (_url, path) => {
    files.set(path, 'half');
    return false;
  };
  expect(await ensureCachedAttachment('a', 'https://files/a')).toBeNull();
  expect(files.size).toBe(0);

  files.set(`${FOLDER}/b.jpg.1.unfinished`, 'half');
  files.set(`${FOLDER}/c.jpg`, 'whole');
  vi.resetModules();
  (await import('../platform/device')).provideDevice(device);
  const restarted = await import('./attachmentCache');
  expect(await restarted.getCachedAttachmentUri('b.jpg.1')).toBeNull();
  expect(await restarted.getCachedAttachmentUri('c')).toBe(`file://${FOLDER}/c.jpg`);
  expect([...files.keys()]).toEqual([`${FOLDER}/c.jpg`]);
});

test('what was asked for by the user who left does not come in later', async () => {
  let finish = () => {};
  device.utils.fsDownloadFile = async (_url, path) => {
    await new Promise<void>((resolve) => {
      finish = resolve;
    });
    files.set(path, 'theirs');
    return true;
  };
  const late = ensureCachedAttachment('a', 'https://files/a');
  await vi.waitFor(() => expect(String(finish)).toContain('native'));
  await clearAttachmentCache();
  finish();
  expect(await late).toBeNull();
  expect(files.size).toBe(0);
});

test('over its budget the cache deletes in order, but not what was just fetched', async () => {
  files.set('/files/own', 'own');
  const sizes: Record<string, number> = { a: 90, b: 80, c: 70, d: 10 };
  device.utils.fsFileSize = async (path) => sizes[path.slice(FOLDER.length + 1)[0]] * MIB;
  await ensureCachedAttachment('b', 'https://files/b');
  await ensureCachedAttachment('c', 'https://files/c');
  await seedCacheFromLocalFile('d', 'file:///files/own', 'png');
  await ensureCachedAttachment('a', 'https://files/a');
  await vi.waitFor(() => expect(files.has(`${FOLDER}/b.jpg`)).toBe(false));
  expect([...files.keys()].sort()).toEqual([`${FOLDER}/a.jpg`, `${FOLDER}/c.jpg`, `${FOLDER}/d.png`, '/files/own']);
});

test('an avatar of the service is fetched with the token, and every other address shown as it is', async () => {
  expect(avatarKey('abc')).toBe('1a47e90bd08b9f87');
  expect(await resolveAvatarUri('https://pictures/a')).toBe('https://pictures/a');
  expect(await resolveAvatarUri('/avatars/a')).toBeNull();
  expect(downloads()).not.toHaveBeenCalled();

  await AuthManager.setTokens('access', 'refresh');
  device.files.downloads.set('https://service.test/avatars/a', 'face');
  const uri = `file:///files/avatars/${avatarKey('/avatars/a')}.img`;
  expect(await resolveAvatarUri('/avatars/a')).toBe(uri);
  expect(downloads()).toHaveBeenCalledWith('https://service.test/avatars/a', expect.any(String), 'access');
  await invalidateAvatar('/avatars/a');
  expect(files.size).toBe(0);
});

test('a refused avatar is asked for once more, with a new token', async () => {
  await AuthManager.setTokens('old', 'refresh');
  const renewed = { success: true, data: { accessToken: 'new', refreshToken: 'next' } };
  vi.stubGlobal(
    'fetch',
    vi.fn(async () => Response.json(renewed)),
  );
  const download = device.utils.fsDownloadFile;
  device.utils.fsDownloadFile = vi.fn(async (url, path, token) => token === 'new' && download(url, path, token));
  device.files.downloads.set('https://service.test/avatars/a', 'face');
  expect(await resolveAvatarUri('/avatars/a')).toContain('file://');
  expect(await resolveAvatarUri('/avatars/gone')).toBeNull();
  expect(downloads()).toHaveBeenCalledTimes(3);
  vi.unstubAllGlobals();
});
