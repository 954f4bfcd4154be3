import i18n from '../i18n/i18n';
import { device } from '../platform/device';
import { NO_APP_FOR_TYPE } from '../platform/documents';
import { toast } from '../ui/toast';
import { fileUri, getPhotosDir, joinPath } from './attachmentFiles';
import { isGenericMime } from './fileNames';

// Hands a file to another app, as a copy under a name that people can read.

const ANY_TYPE = '*/*';
/** Downloads shorter than this show no notice. */
const NOTICE_DELAY_MS = 400;

const encodedUri = (path: string) => fileUri(path.split('/').map(encodeURIComponent).join('/'));

/** Copies the file under its readable name, and deletes the copy of the file opened before. */
async function stage(path: string, name: string): Promise<string | null> {
  const { fsMkdirp, fsListDir, fsDeleteFile, fsCopyFile } = device().utils;
  const folder = joinPath(getPhotosDir(), '_open');
  await fsMkdirp(folder);
  for (const old of await fsListDir(folder)) await fsDeleteFile(joinPath(folder, old));
  const copy = joinPath(folder, name);
  return (await fsCopyFile(path, copy)) ? encodedUri(copy) : null;
}

async function handToAnyApp(uri: string, title: string): Promise<void> {
  try {
    await device().documents.show({ uri, mimeType: ANY_TYPE, title });
  } catch (error) {
    console.warn('[fileOpen] nothing took the file', error);
    toast.error(i18n.t('attachments.noAppForFileType'));
  }
}

export interface FileToOpen {
  /** File name under which the other app gets the file. The viewer shows it as the title. */
  name: string;
  mimeType: string | null;
  /** Resolves to the path of a readable file, or to null after telling the user why there is none. */
  locate(): Promise<string | null>;
}

let isBusy = false;

/** Never throws, but shows failures to the user. Does nothing while another file is being opened. */
export async function openFile({ name, mimeType, locate }: FileToOpen): Promise<void> {
  if (isBusy) return;
  isBusy = true;
  let uri: string | null = null;
  let isRefused = false;
  try {
    const path = await locate();
    if (!path) return;
    uri = await stage(path, name);
    if (uri) await device().documents.show({ uri, mimeType: isGenericMime(mimeType) ? null : mimeType, title: name });
    else toast.error(i18n.t('attachments.fileOpenFailed'));
  } catch (error) {
    isRefused = !!uri && (error as { code?: string } | null)?.code === NO_APP_FOR_TYPE;
    if (!isRefused) {
      console.warn('[fileOpen] open failed', error);
      toast.error(i18n.t('attachments.fileOpenFailed'));
    }
  } finally {
    isBusy = false;
  }
  if (uri && isRefused) await handToAnyApp(uri, name);
}

export async function whileDownloading<Value>(work: () => Promise<Value>): Promise<Value> {
  let notice: string | null = null;
  const timer = setTimeout(() => {
    notice = toast.loading(i18n.t('attachments.fileDownloading'));
  }, NOTICE_DELAY_MS);
  try {
    return await work();
  } finally {
    clearTimeout(timer);
    if (notice) toast.dismiss(notice);
  }
}
