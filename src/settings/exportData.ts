import i18n from '../i18n/i18n';
import { getTodayString } from '../lib/dates';
import { device } from '../platform/device';
import { NO_APP_FOR_TYPE } from '../platform/documents';
import { exportAccount } from '../sync/accountApi';
import { ApiError } from '../sync/apiError';
import { AuthManager } from '../sync/authManager';
import { deleteExports, exportPath } from '../sync/exportFiles';
import { pushWhatWaits } from '../sync/syncEngine';
import { toast } from '../ui/toast';
import { jsonPieces } from './jsonPieces';

/** Writes the export to a file and resolves to its name, or to null when there is no file to show. */
async function writeExport(): Promise<string | null> {
  const accountId = await AuthManager.accountId();
  // The service makes the export, so local changes are pushed first. If the phone is offline, `exportAccount` throws.
  await pushWhatWaits();
  const data = await exportAccount();
  if (data == null) throw new Error('The service sent no export');
  const name = `${i18n.t('exportData.filenamePrefix')}-${getTodayString()}.json`;
  await deleteExports();
  if (!(await device().utils.fsWriteFile(exportPath(name), jsonPieces(data)))) {
    toast.error(i18n.t('exportData.failed'));
    return null;
  }
  if ((await AuthManager.accountId()) === accountId) return name;
  // The user has signed out meanwhile, so nobody may see this export any more.
  await deleteExports();
  return null;
}

function tellFailure(error: unknown): void {
  if (error instanceof ApiError) {
    const { status, code, requestId, message } = error;
    console.info('[exportData] failed', `status=${status} code=${code} requestId=${requestId}`);
    toast.error(message || i18n.t('exportData.failed'));
    return;
  }
  console.info('[exportData] failed', error);
  toast.error(i18n.t('exportData.failed'));
}

async function show(name: string): Promise<void> {
  const { documents } = device();
  const file = { uri: `file://${exportPath(name)}`, title: name };
  try {
    await documents.show({ ...file, mimeType: 'application/json' }).catch((error) => {
      if (error?.code !== NO_APP_FOR_TYPE) throw error;
      return documents.show({ ...file, mimeType: '*/*' });
    });
  } catch (error) {
    console.warn('[exportData] the viewer failed', error);
    toast.error(i18n.t('exportData.shareFailed'));
  }
}

/** Saves the account's data from the service in a file, and opens the file. Never throws, but shows errors. */
export async function exportData(): Promise<void> {
  let name: string | null;
  try {
    name = await writeExport();
  } catch (error) {
    tellFailure(error);
    return;
  }
  if (name) await show(name);
}
