import { device } from '../platform/device';

/** The file name of an account export: a word in the user's language, and the day. */
const EXPORT = /^tolvo-\p{L}+-\d{4}-\d{2}-\d{2}\.json$/u;

export const exportPath = (name: string): string => `${device().utils.fsAttachmentsRoot().replace(/\/+$/, '')}/${name}`;

/** Deletes old exports, as they hold the whole account unencrypted. Never fails. */
export async function deleteExports(): Promise<void> {
  const { fsListDir, fsDeleteFile, fsAttachmentsRoot } = device().utils;
  try {
    const names = await fsListDir(fsAttachmentsRoot());
    await Promise.all(names.filter((name) => EXPORT.test(name)).map((name) => fsDeleteFile(exportPath(name))));
  } catch (error) {
    console.warn('[exportData] earlier exports stay', error);
  }
}
