import { afterEach, expect, test, vi } from 'vitest';
import { answerPicture, answerStoredFile, readRange } from './storedFiles';

afterEach(() => vi.unstubAllGlobals());

test.each([
  { header: null, expected: null },
  { header: 'bytes=0-', expected: [0, 1000] },
  { header: 'bytes=100-199', expected: [100, 200] },
  { header: 'bytes=900-5000', expected: [900, 1000] },
  { header: 'bytes=-100', expected: [900, 1000] },
  { header: 'bytes=-5000', expected: [0, 1000] },
  { header: 'bytes=1000-', expected: 'unsatisfiable' },
  { header: 'bytes=0-1,5-6', expected: null },
])('$header of 1000 bytes', ({ header, expected }) => {
  expect(readRange(header, 1000)).toEqual(expected);
});

const headOf = (text: string) => new File([Buffer.from(text.padEnd(40, '\0'), 'latin1')], 'a');
/** Only the files' beginnings, up to the picture's size: nothing decodes them here. */
const FILES = {
  photo: headOf('\x89PNG\r\n\x1a\n\0\0\0\rIHDR\0\0\x01\0\0\0\x01\0'),
  'photo of 16,000 × 16,000 points': headOf('\x89PNG\r\n\x1a\n\0\0\0\rIHDR\0\0\x3e\x80\0\0\x3e\x80'),
  'GIF of 16,000 × 16,000 points': headOf('GIF89a\x80\x3e\x80\x3e'),
};

test.each([
  { name: 'photo', destination: 'image', status: 200 },
  { name: 'photo of 16,000 × 16,000 points', destination: 'image', status: 415 },
  { name: 'GIF of 16,000 × 16,000 points', destination: 'image', status: 415 },
  { name: 'GIF of 16,000 × 16,000 points', destination: '', status: 200 },
] as const)('a $name for "$destination" is answered with $status, wherever it lies', async (asked) => {
  const file = FILES[asked.name];
  const folder = { getDirectoryHandle: async () => folder, getFileHandle: async () => ({ getFile: async () => file }) };
  vi.stubGlobal('navigator', { storage: { getDirectory: async () => folder } });
  vi.stubGlobal('fetch', async () => new Response(file));
  const request = { url: 'http://localhost/_files/a', headers: new Headers(), destination: asked.destination };
  const answers = [await answerStoredFile(request as Request)];
  if (asked.destination) answers.push(await answerPicture(request as Request));
  for (const answer of answers) {
    expect(answer.status).toBe(asked.status);
    expect((await answer.blob()).size).toBe(asked.status === 200 ? file.size : 0);
  }
});
