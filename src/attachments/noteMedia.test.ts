import { beforeEach, expect, test } from 'vitest';
import { nodeDevice } from '../../tests/nodeDevice';
import { provideDevice } from '../platform/device';
import { commitNoteFile, commitNoteImageCapture, commitNoteVideo, pickNoteFiles } from './noteMedia';

let device: ReturnType<typeof nodeDevice>;
let files: Map<string, string>;
beforeEach(() => {
  device = nodeDevice();
  provideDevice(device);
  files = device.files.texts;
  files.set('/files/source', '100x50');
});

test('a failed picture leaves no file behind', async () => {
  files.set('/files/source', 'no picture');
  await expect(commitNoteImageCapture({ capturedPath: '/files/source' })).rejects.toThrow();
  expect([...files.keys()]).toEqual([]);
});

test('a small picture keeps its size', async () => {
  const picture = await commitNoteImageCapture({ capturedPath: '/files/source' });
  expect(picture).toMatchObject({ width: 100, height: 50, thumbSize: '256x256 at 70'.length });
  expect(files.get(picture.photoFile)).toBe('100x50 at 75');
});

test('a video keeps what its take says of it, and is read when it came without a poster', async () => {
  device.utils.videoPoster = async (_video, poster) => {
    files.set(poster, 'poster');
    return '{"width":720,"height":1280,"durationMs":4000}';
  };
  files.set('/files/poster', 'given');
  const given = await commitNoteVideo({ capturedPath: '/files/source', posterPath: '/files/poster' });
  expect(given).toMatchObject({ width: null, durationMs: null, thumbSize: 5 });

  files.set('/files/source', 'take');
  const read = await commitNoteVideo({ capturedPath: '/files/source', posterPath: '/files/missing' });
  expect(read).toMatchObject({ width: 720, durationMs: 4000, thumbSize: 6 });
});

test('a pasted file brings its size, and stays where it is when that is too much', async () => {
  files.set('/files/source', '12345');
  expect(await commitNoteFile({ srcPath: '/files/source' })).toMatchObject({ fileSize: 5 });
  files.set('/files/large', 'a film');
  device.utils.fsFileSize = async () => 52_428_801;
  await expect(commitNoteFile({ srcPath: '/files/large' })).rejects.toMatchObject({ code: 'FILE_TOO_LARGE' });
  expect(files.has('/files/large')).toBe(true);
});

test('a file that cannot be moved stays where it is', async () => {
  device.utils.fsMoveFile = async () => false;
  await expect(commitNoteFile({ srcPath: '/files/source' })).rejects.toThrow('failed to move');
  expect([...files.keys()]).toEqual(['/files/source']);
});

test('of several picked files the good ones come through', async () => {
  device.pickers.pickDocuments = async () => [
    { name: 'a.txt' },
    { uri: 'picked:1', name: 'b.mov', size: 52_428_801 },
    { uri: 'picked:2', name: 'c.JPG', type: 'IMAGE/JPEG', size: 10 },
    { uri: 'picked:3', name: 'd.gif', type: 'image/gif' },
    { uri: 'picked:4', name: 'e' },
  ];
  device.pickers.keepLocalCopies = async (wanted) =>
    wanted.map(({ uri, fileName }) =>
      uri === 'picked:4'
        ? { status: 'error', copyError: 'gone' }
        : { status: 'success', localUri: `file:///files/${fileName}` },
    );
  const { items, tooLarge, failed } = await pickNoteFiles();
  expect({ tooLarge, failed }).toEqual({ tooLarge: 1, failed: 2 });
  expect(items).toMatchObject([
    { path: expect.stringMatching(/^\/files\/[-0-9a-f]{36}\.jpg$/), originalName: 'c.JPG', isImage: true },
    { originalName: 'd.gif', isImage: false, sizeBytes: 0 },
  ]);
});
