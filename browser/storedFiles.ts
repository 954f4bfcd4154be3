import { isPicture } from './isPicture';

/** Addresses under this path stand for files of the origin private file system. */
export const STORED_FILES = '/_files/';

// The files come from other people: none of them may run as a page of this origin.
const SAFETY = {
  'X-Content-Type-Options': 'nosniff',
  'Content-Security-Policy': "sandbox; default-src 'none'; style-src 'unsafe-inline'; img-src data:; media-src 'self'",
  'Cross-Origin-Resource-Policy': 'same-origin',
};

/** Headers for a file in a tab of its own. The type is set here, whatever the file says, so that no script can run. */
const SHOWN_AS = new Map([
  ['text', { ...SAFETY, 'Content-Type': 'text/plain; charset=utf-8' }],
  // The browser's own viewer refuses to work inside a sandbox.
  ['pdf', { 'X-Content-Type-Options': 'nosniff', 'Content-Type': 'application/pdf' }],
]);

async function findFile(pathname: string): Promise<File> {
  const names = pathname.slice(STORED_FILES.length).split('/').map(decodeURIComponent);
  let folder = await navigator.storage.getDirectory();
  for (const name of names.slice(0, -1)) folder = await folder.getDirectoryHandle(name);
  return (await folder.getFileHandle(names.at(-1)!)).getFile();
}

/** The byte range in a "Range" header, end exclusive. Null if there is none, "unsatisfiable" if outside the file. */
export function readRange(header: string | null, size: number): [start: number, end: number] | 'unsatisfiable' | null {
  const [, first, last] = /^bytes=(\d*)-(\d*)$/.exec(header ?? '') ?? [];
  if (!first && !last) return null;

  const start = first ? Number(first) : Math.max(0, size - Number(last));
  const end = first && last ? Math.min(Number(last) + 1, size) : size;
  return start < end ? [start, end] : 'unsatisfiable';
}

/** Files up to this size are used as thumbnails without being scaled down. */
const SMALL_BYTES = 150_000;
const SMALL_EDGE = 320;

/** Makes a thumbnail. The page itself would decode the whole photo within one frame, and freeze meanwhile. */
async function scaleDown(file: File): Promise<File> {
  if (file.size <= SMALL_BYTES) return file;
  try {
    const picture = await createImageBitmap(file, { resizeWidth: SMALL_EDGE, resizeQuality: 'medium' });
    const canvas = new OffscreenCanvas(picture.width, picture.height);
    canvas.getContext('bitmaprenderer')!.transferFromImageBitmap(picture);
    return new File([await canvas.convertToBlob({ type: 'image/jpeg' })], file.name, { type: 'image/jpeg' });
  } catch {
    // The file is not a picture. The page will notice that when it tries to draw it.
    return file;
  }
}

const NO_PICTURE = { status: 415 };

/** Fetches a picture from the service for the page, and refuses files that must not be drawn. */
export async function answerPicture(request: Request): Promise<Response> {
  const response = await fetch(request);
  if (!response.ok) return response;
  const file = await response.blob();
  return (await isPicture(file)) ? new Response(file, response) : new Response(null, NO_PICTURE);
}

/** Rejects with a "NotSupportedError" in a worker that may not read stored files. */
export async function answerStoredFile(request: Pick<Request, 'url' | 'headers' | 'destination'>): Promise<Response> {
  const { pathname, searchParams } = new URL(request.url);
  let file: File;
  try {
    file = await findFile(pathname);
    if (request.destination === 'image' && !(await isPicture(file))) return new Response(null, NO_PICTURE);
    if (searchParams.has('small')) file = await scaleDown(file);
  } catch (error) {
    if ((error as Error).name === 'NotSupportedError') throw error;
    // To the page it makes no difference whether the file was deleted or never existed.
    return new Response(null, { status: 404 });
  }
  const kind = SHOWN_AS.get(searchParams.get('as') ?? '') ?? {
    ...SAFETY,
    'Content-Type': file.type || 'application/octet-stream',
  };
  const headers = { ...kind, 'Accept-Ranges': 'bytes' };
  const range = readRange(request.headers.get('Range'), file.size);
  if (!range) return new Response(file, { headers: { ...headers, 'Content-Length': String(file.size) } });
  if (range === 'unsatisfiable') {
    return new Response(null, { status: 416, headers: { ...headers, 'Content-Range': `bytes */${file.size}` } });
  }

  const [start, end] = range;
  return new Response(file.slice(start, end, file.type), {
    status: 206,
    headers: {
      ...headers,
      'Content-Length': String(end - start),
      'Content-Range': `bytes ${start}-${end - 1}/${file.size}`,
    },
  });
}
