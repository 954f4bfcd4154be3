import { type DocumentViewer, NO_APP_FOR_TYPE } from '../../src/platform/documents';
import { fileAddress, readFile } from './files';

// Files come from other people. What the browser shows without running anything opens in a tab; the rest is downloaded.

const TEXT = /^(text\/(?!html|calendar|vcard|x-vcard)|application\/(json|xml)$)/;
const PICTURE = /^image\/(png|jpeg|gif|webp|avif|bmp)$/;
const FILM_OR_SOUND = /^(video|audio)\//;
/** A tab lays out a text as a whole, which takes many times the memory of the text. */
const LONGEST_TEXT_BYTES = 2 * 1024 * 1024;
/** The browser reads the file at its own pace. */
const DOWNLOAD_MS = 60_000;

/** What to add to the file's address; null for a file that no tab shows. */
function shownAs(file: File, mimeType: string | null): string | null {
  const type = file.type || mimeType || '';
  if (type === 'application/pdf') return navigator.pdfViewerEnabled ? '?as=pdf' : null;
  if (TEXT.test(type)) return file.size > LONGEST_TEXT_BYTES ? null : '?as=text';
  const isShown =
    PICTURE.test(file.type) ||
    (FILM_OR_SOUND.test(file.type) && document.createElement('video').canPlayType(file.type));
  return isShown ? '' : null;
}

function download(file: File, title: string): void {
  const link = document.createElement('a');
  link.href = URL.createObjectURL(file);
  link.download = title;
  link.click();
  setTimeout(() => URL.revokeObjectURL(link.href), DOWNLOAD_MS);
}

function openTab(address: string): boolean {
  const tab = window.open(address, '_blank');
  if (tab) tab.opener = null;
  return !!tab;
}

export const documents: DocumentViewer = {
  show: async ({ uri, mimeType, title }) => {
    const path = decodeURIComponent(new URL(uri).pathname);
    const file = await readFile(path);
    if (mimeType === '*/*') {
      download(file, title);
      return;
    }
    const shown = shownAs(file, mimeType);
    // Long after the tap, as after a download, the browser opens no tab.
    if (shown === null || !openTab(fileAddress(path) + shown)) {
      throw Object.assign(new Error(`No tab shows ${mimeType ?? file.type}`), { code: NO_APP_FOR_TYPE });
    }
  },
};
