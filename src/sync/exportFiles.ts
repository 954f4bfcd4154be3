import { device } from '../platform/device';

/** What the user took out of the account, in either language, by day. */
const EXPORT = /^tolvo-\p{L}+-\d{4}-\d{2}-\d{2}\.json$/u;

export const exportPath = (name: string): string => `${device().utils.fsAttachmentsRoot().replace(/\/+$/, '')}/${name}`;

/** An export holds the whole account in the clear, so none outlives the next one or the session. Never fails. */
export async function deleteExports(): Promise<void> {
  const { fsListDir, fsDeleteFile, fsAttachmentsRoot } = device().utils;
  try {
    const names = await fsListDir(fsAttachmentsRoot());
    await Promise.all(names.filter((name) => EXPORT.test(name)).map((name) => fsDeleteFile(exportPath(name))));
  } catch (error) {
    console.warn('[exportData] earlier exports stay', error);
  }
}
