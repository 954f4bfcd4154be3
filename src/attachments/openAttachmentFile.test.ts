import { beforeEach, expect, test, vi } from 'vitest';
import { type NodeDevice, nodeDevice } from '../../tests/nodeDevice';
import { initI18n } from '../i18n/i18n';
import { provideDevice } from '../platform/device';
import { NO_APP_FOR_TYPE } from '../platform/documents';
import { toast } from '../ui/toast';
import { fetchRemoteOriginalFile } from './attachmentFetcher';
import { openAttachmentFile } from './openAttachmentFile';

vi.mock('./attachmentFetcher', () => ({ fetchRemoteOriginalFile: vi.fn() }));

const FILE = { id: 'a1', originalName: 'My file #1.pdf', fileName: 'a1.pdf', mimeType: 'application/pdf' };
const STAGED = '/files/attachments/_open/My file #1.pdf';

let device: NodeDevice;
const told = () => vi.mocked(toast.error).mock.calls.map(([text]) => text);

beforeEach(() => {
  device = nodeDevice();
  provideDevice(device);
  initI18n('en');
  device.files.texts.set('/files/attachments/a1.pdf', 'content');
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  vi.spyOn(toast, 'error').mockClear().mockReturnValue('');
  vi.mocked(fetchRemoteOriginalFile).mockReset().mockResolvedValue({ uri: null, gone: false });
});

test('the first opening makes its folder, the next one clears it', async () => {
  await openAttachmentFile(FILE, null);
  expect(device.seen.openedDocuments).toEqual(['file:///files/attachments/_open/My%20file%20%231.pdf']);
  expect(device.files.texts.get(STAGED)).toBe('content');
  await openAttachmentFile({ ...FILE, originalName: '../../a1.pdf' }, null);
  expect(device.files.texts.has(STAGED)).toBe(false);
  expect(device.files.texts.has('/files/attachments/_open/a1.pdf')).toBe(true);
  expect(told()).toEqual([]);
});

test('the user hears why a file does not open', async () => {
  device.files.texts.set('/files/attachments/empty.pdf', '');
  await openAttachmentFile({ ...FILE, fileName: 'empty.pdf', remoteUrl: 'r1' }, 't1');
  expect(fetchRemoteOriginalFile).not.toHaveBeenCalled();
  const elsewhere = { ...FILE, fileName: null };
  await openAttachmentFile(elsewhere, 't1');
  await openAttachmentFile({ ...elsewhere, remoteUrl: 'r1' }, 't1');
  vi.mocked(fetchRemoteOriginalFile).mockResolvedValue({ uri: null, gone: true });
  await openAttachmentFile({ ...elsewhere, remoteUrl: 'r1' }, 't1');
  device.documents.show = () => Promise.reject(new Error('broken'));
  await openAttachmentFile(FILE, 't1');
  expect(told()).toEqual([
    "This file looks corrupted and can't be opened",
    'File not available on this device',
    "Couldn't download file. Check your connection.",
    'File not available on this device',
    "Couldn't open file",
  ]);
});

test('a type that nothing opens is offered to any app, and a vague type is not passed on', async () => {
  const types: Array<string | null> = [];
  device.documents.show = async ({ mimeType }) => {
    types.push(mimeType);
    throw Object.assign(new Error('nothing'), { code: NO_APP_FOR_TYPE });
  };
  await openAttachmentFile({ ...FILE, mimeType: 'application/octet-stream' }, null);
  expect(types).toEqual([null, '*/*']);
  expect(told()).toEqual(['No app installed to open this file type']);
});

test('a second tap during a download does nothing; a slow one is announced until it ends', async () => {
  vi.useFakeTimers();
  const loading = vi.spyOn(toast, 'loading').mockReturnValue('notice');
  const dismiss = vi.spyOn(toast, 'dismiss').mockReturnValue();
  let arrive = (_: { uri: string; gone: boolean }) => {};
  vi.mocked(fetchRemoteOriginalFile).mockReturnValue(
    new Promise((resolve) => {
      arrive = resolve;
    }),
  );
  const opening = openAttachmentFile({ ...FILE, fileName: null, remoteUrl: 'r1' }, 't1');
  await openAttachmentFile(FILE, 't1');
  expect(device.seen.openedDocuments).toEqual([]);
  await vi.advanceTimersByTimeAsync(399);
  expect(loading).not.toHaveBeenCalled();
  await vi.advanceTimersByTimeAsync(1);
  expect(loading).toHaveBeenCalledWith('Downloading file…');
  arrive({ uri: 'file:///files/attachments/a1.pdf', gone: false });
  await opening;
  vi.useRealTimers();
  expect(dismiss).toHaveBeenCalledWith('notice');
  expect(device.seen.openedDocuments).toHaveLength(1);
});
