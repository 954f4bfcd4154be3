import { posix } from 'node:path';
import type { AppFiles } from '../src/platform/files';
import type { PutFile } from '../src/platform/transfers';

const ROOT = '/files';

const fetchText = async (url: string): Promise<string | undefined> => {
  const answer = await fetch(url);
  return answer.ok ? answer.text() : undefined;
};

/**
 * App files as texts by path. A download finds what `downloads` holds for its address, or asks a service on this machine.
 */
export class MemoryFiles {
  readonly texts = new Map<string, string>();
  readonly folders = new Set([ROOT]);
  readonly downloads = new Map<string, string>();

  readonly calls: AppFiles = {
    fsAttachmentsRoot: () => ROOT,
    getAppGroupPath: () => '',
    fsMkdirp: async (dir) => {
      for (let folder = dir; folder !== '/'; folder = posix.dirname(folder)) this.folders.add(folder);
    },
    fsListDir: async (dir) => {
      if (!this.folders.has(dir)) throw new Error(`No folder ${dir}`);
      const paths = [...this.texts.keys(), ...this.folders].filter((path) => posix.dirname(path) === dir);
      return paths.map((path) => posix.basename(path)).sort();
    },
    fsExists: async (path) => this.texts.has(path) || this.folders.has(path),
    fsFileSize: async (path) => (this.texts.has(path) ? Buffer.byteLength(this.texts.get(path)!) : null),
    fsMoveFile: async (from, to) => this.#store(to, this.texts.get(from)) && (from === to || this.texts.delete(from)),
    fsCopyFile: async (from, to) => this.#store(to, this.texts.get(from)),
    fsDeleteFile: async (path) => {
      const isInside = (other: string) => other === path || other.startsWith(`${path}/`);
      for (const found of [...this.texts.keys()].filter(isInside)) this.texts.delete(found);
      for (const found of [...this.folders].filter(isInside)) this.folders.delete(found);
    },
    fsWriteFile: async (path, text) => this.#store(path, typeof text === 'string' ? text : [...text].join('')),
    fsDownloadFile: async (url, path) =>
      this.#store(path, url.startsWith('http://localhost') ? await fetchText(url) : this.downloads.get(url)),
  };

  readonly put: PutFile = async ({ url, fileUri, contentType, signal }) => {
    const body = this.texts.get(fileUri.replace('file://', ''));
    if (body === undefined) throw new Error(`No file ${fileUri}`);
    try {
      return (await fetch(url, { method: 'PUT', headers: { 'content-type': contentType }, body, signal })).status;
    } catch (error) {
      throw error instanceof TypeError ? new TypeError('Network request failed', { cause: error }) : error;
    }
  };

  #store(path: string, text: string | undefined): boolean {
    if (text === undefined || !this.folders.has(posix.dirname(path))) return false;
    this.texts.set(path, text);
    return true;
  }
}
