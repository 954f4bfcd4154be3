import { storeFile } from './files';

/** A paste hands its files over in its event only, and the app asks for them right after it. */
const PASTE_FRESH_MS = 2000;

interface PastedFile {
  name: string | null;
  content: Blob;
}

let pasted: PastedFile[] = [];
let pastedAt = Number.NEGATIVE_INFINITY;

export function rememberPastes(): void {
  document.addEventListener(
    'paste',
    ({ clipboardData }) => {
      pasted = [...(clipboardData?.files ?? [])].map((file) => ({ name: file.name, content: file }));
      pastedAt = performance.now();
    },
    true,
  );
}

/** Without a paste, by a button of the app, the browser may ask the user first; it gives pictures only. */
async function readClipboard(): Promise<PastedFile[]> {
  const items = await navigator.clipboard.read();
  const pictures = items.flatMap((item) => {
    const type = item.types.find((name) => name.startsWith('image/'));
    return type ? [item.getType(type)] : [];
  });
  return (await Promise.all(pictures)).map((content) => ({ name: null, content }));
}

function extensionOf({ name, content }: PastedFile): string {
  const [, extension] = /[./]([a-z0-9]{1,8})$/i.exec(name ?? content.type) ?? [];
  return extension ? `.${extension.toLowerCase()}` : '';
}

export async function readClipboardMedia(dir: string): Promise<string> {
  const files = performance.now() - pastedAt < PASTE_FRESH_MS ? pasted : await readClipboard();
  pasted = [];
  const copies = files.map(async (file) => {
    const { name: originalName, content } = file;
    const path = `${dir}/${crypto.randomUUID()}${extensionOf(file)}`;
    await storeFile(path, content);
    return { path, mimeType: content.type || null, originalName, sizeBytes: content.size };
  });
  return JSON.stringify(await Promise.all(copies));
}
