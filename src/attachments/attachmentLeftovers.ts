import { loadAttachmentsWithoutTask, loadOwnersOfFiles } from '../db/attachmentOwners';
import { isUuidV4 } from '../lib/ids';
import { device } from '../platform/device';
import { getState } from '../store/access';
import type { RootState } from '../store/state';
import { getOriginThumbsDir, getPhotosDir, getThumbsDir, joinPath, withoutExtension } from './attachmentFiles';
import { isFromThisRun } from './ownRun';
import { removeFromPhone } from './removeFromPhone';

/** Ids of the drafts that the user can still continue. */
function livingDrafts({ nonPersistent, attachments }: RootState): Set<string | undefined> {
  const { tempTask, parkedDraft } = nonPersistent;
  return new Set([tempTask.id, parkedDraft?.tempTask.id, ...Object.keys(attachments.draftByDraftId)]);
}

async function removeDeadDrafts(): Promise<void> {
  const rows = await loadAttachmentsWithoutTask();
  const drafts = livingDrafts(getState());
  for (const row of rows) if (!isFromThisRun(row.id) && !drafts.has(row.taskId)) await removeFromPhone(row);
}

async function removeUnownedFiles(): Promise<void> {
  const { fsListDir, fsDeleteFile } = device().utils;
  const paths: string[] = [];
  for (const dir of [getPhotosDir(), getThumbsDir(), getOriginThumbsDir()])
    for (const name of await fsListDir(dir)) {
      const id = withoutExtension(name);
      if (isUuidV4(id) && !isFromThisRun(id)) paths.push(joinPath(dir, name));
    }
  if (!paths.length) return;
  const owners = await loadOwnersOfFiles();
  for (const path of paths) {
    const id = withoutExtension(path.slice(path.lastIndexOf('/') + 1));
    if (!owners.has(id.toLowerCase())) await fsDeleteFile(path);
  }
}

/**
 * Removes what earlier runs of the app left without an owner: attachments of drafts that are gone, and files without a
 * row, because the app ended before writing it or right after deleting it. Never fails.
 */
export async function removeLeftovers(): Promise<void> {
  try {
    await removeDeadDrafts();
    await removeUnownedFiles();
  } catch (error) {
    console.warn('[attachments] leftovers not removed', error);
  }
}
