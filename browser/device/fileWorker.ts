import type { FileFilling } from './files';

// A worker that fills a file, for browsers in which only workers can write to files.

/** Only this much of the content is in memory at a time. */
const PIECE_BYTES = 4 * 1024 * 1024;

async function fill({ folder, name, content }: FileFilling): Promise<void> {
  const root = await navigator.storage.getDirectory();
  const file = await (await root.getDirectoryHandle(folder)).getFileHandle(name);
  const access = await file.createSyncAccessHandle();
  try {
    for (let at = 0; at < content.size; at += PIECE_BYTES) {
      const piece = await content.slice(at, at + PIECE_BYTES).arrayBuffer();
      if (access.write(piece, { at }) < piece.byteLength) throw new DOMException('No room', 'QuotaExceededError');
    }
  } finally {
    // The file cannot be moved while this handle is open.
    access.close();
  }
}

self.onmessage = async ({ data }: MessageEvent<FileFilling>) => {
  try {
    await fill(data);
    postMessage(null);
  } catch (error) {
    const { name, message } = error as Error;
    postMessage({ name, message });
  }
};
