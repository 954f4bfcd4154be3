import { FILES_ROOT, fileCalls, storeFile } from '../files';
import { onceDone } from '../onceDone';

/** New photos and films lie in this folder until the app moves them. Leftovers of the app's last run are deleted. */
const TAKES = `${FILES_ROOT}/Library/Caches/camera`;
const emptyFolder = onceDone(async () => {
  await fileCalls.fsDeleteFile(TAKES);
  await fileCalls.fsMkdirp(TAKES);
});

export async function newTake(extension: 'jpg' | 'mp4'): Promise<string> {
  await emptyFolder();
  return `${TAKES}/${crypto.randomUUID()}.${extension}`;
}

export async function storeTake(content: Blob, extension: 'jpg' | 'mp4'): Promise<string> {
  const path = await newTake(extension);
  await storeFile(path, content);
  return path;
}
