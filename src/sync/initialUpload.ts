import { getDb } from '../db/connection';
import { promoteFirstLists } from '../db/defaultLists';
import {
  getAllListsForExport,
  getAllNotesForExport,
  getAllScheduleOptionsForExport,
  getAllTasksForExport,
} from '../db/exportRows';
import { whenWritesSettled } from '../db/queue';
import { healOrphanListId } from '../db/referenceRepairs';
import { LEGACY_SCHEDULE_OPTION_IDS, SEEDED_SCHEDULE_OPTIONS } from '../db/seeds';
import { getSyncMeta, setInitialUploadCompleted } from '../db/syncMeta';
import { isUuidV4 } from '../lib/ids';
import { sameSession } from './apiClient';
import { ApiError, statusOf } from './apiError';
import { AuthManager } from './authManager';
import { isSignOutLatched } from './sessionEvents';
import {
  BULK_IMPORT_MAX_BYTES,
  BULK_IMPORT_MAX_ROWS,
  type BulkImportRequest,
  type BulkImportResult,
  type ImportKind,
  type ImportRow,
  syncApi,
} from './syncApi';
import { assertSameClient, SyncClientChanged } from './syncRun';

const IMPORT_RATE_LIMIT_RETRIES = 3;
const IMPORT_RATE_LIMIT_WAIT_MS = 7000;
const IMPORT_RETRY_DELAYS_MS = [2000, 5000, 10_000];

type ImportEntities = BulkImportRequest['entities'];

const KINDS: ImportKind[] = ['tasks', 'lists', 'notes', 'scheduleOptions'];

interface Preset {
  id: string;
  text: string;
  type: string;
  offset?: number | null;
  time?: string | null;
}

const signatureOf = ({ text, type, offset, time }: Omit<Preset, 'id'>) =>
  [text, type, offset ?? '', time ?? ''].join('|');

const SEEDED_PRESET_IDS = new Set(LEGACY_SCHEDULE_OPTION_IDS);
const SEEDED_PRESET_SIGNATURES = new Set(SEEDED_SCHEDULE_OPTIONS.map(signatureOf));

const isSeededPreset = (preset: Preset) =>
  SEEDED_PRESET_IDS.has(preset.id) || SEEDED_PRESET_SIGNATURES.has(signatureOf(preset));

/** Whether the device holds data of the user, beyond the default lists and presets. Bookmarks do not count. */
export async function hasLocalUserData(): Promise<boolean> {
  await whenWritesSettled();
  if ((await getAllTasksForExport()).length) return true;
  if ((await getAllListsForExport()).some(({ isDefault }) => !isDefault)) return true;
  if ((await getAllScheduleOptionsForExport()).some((preset) => !isSeededPreset(preset))) return true;
  return (await getAllNotesForExport()).length > 0;
}

/** Divides the rows into chunks that each fit into one request. */
function chunkByLimits<Row>(rows: readonly Row[]): Row[][] {
  const chunks: Row[][] = [];
  let size = 0;
  for (const row of rows) {
    const length = JSON.stringify(row).length;
    const current = chunks.at(-1);
    if (current && current.length < BULK_IMPORT_MAX_ROWS && size + length <= BULK_IMPORT_MAX_BYTES) {
      current.push(row);
      size += length;
    } else {
      chunks.push([row]);
      size = length;
    }
  }
  return chunks;
}

const wait = (ms: number) => new Promise<void>((done) => setTimeout(done, ms));

const isRateLimited = (error: unknown) =>
  error instanceof ApiError && (error.status === 429 || error.code === 'RATE_LIMITED');

function isTransientImportError(error: unknown): boolean {
  const status = statusOf(error);
  // Each platform words a broken connection its own way; only the type is the same.
  return status === undefined ? error instanceof TypeError : status >= 500;
}

async function bulkImportWithRetry(
  clientId: string,
  entities: ImportEntities,
  assertSignedIn: () => void,
): Promise<BulkImportResult> {
  let rateLimited = 0;
  let transient = 0;
  for (;;) {
    assertSignedIn();
    try {
      return await syncApi.bulkImport(clientId, entities);
    } catch (error) {
      if (isRateLimited(error) && rateLimited < IMPORT_RATE_LIMIT_RETRIES) {
        rateLimited++;
        console.warn(
          `[initialUpload] 429 RATE_LIMITED, retry ${rateLimited}/${IMPORT_RATE_LIMIT_RETRIES} after ${IMPORT_RATE_LIMIT_WAIT_MS} ms`,
        );
        await wait(IMPORT_RATE_LIMIT_WAIT_MS);
      } else if (!isRateLimited(error) && isTransientImportError(error) && transient < IMPORT_RETRY_DELAYS_MS.length) {
        const delay = IMPORT_RETRY_DELAYS_MS[transient++];
        const cause = error instanceof ApiError ? `status ${error.status}` : String(error);
        console.warn(
          `[initialUpload] /sync/import failed (${cause}), sending the same chunk again, retry ${transient}/${IMPORT_RETRY_DELAYS_MS.length} after ${delay} ms`,
        );
        await wait(delay);
      } else throw error;
    }
  }
}

async function selectRows(): Promise<ImportEntities> {
  const withServiceId = <Row extends { id: string }>(rows: Row[]) => rows.filter(({ id }) => isUuidV4(id));
  const tasks = withServiceId(await getAllTasksForExport());
  const notes = withServiceId(await getAllNotesForExport());
  // The lists of bookmarks are uploaded here as well: the bookmarks follow with the change log, and need their lists.
  const { rows: bookmarks } = await getDb().run('SELECT listId FROM bookmarks WHERE deletedAt IS NULL');
  const named = new Set([...tasks, ...notes, ...bookmarks].map(({ listId }) => listId));
  const lists = withServiceId(await getAllListsForExport()).filter(({ id, isDefault }) => !isDefault || named.has(id));
  const presets = withServiceId(await getAllScheduleOptionsForExport()).filter((preset) => !isSeededPreset(preset));
  return { tasks, lists, notes, scheduleOptions: presets } as unknown as ImportEntities;
}

/** Rows whose list the service does not know are sent again without it, unless the list belongs to somebody else. */
async function settleRejections(rejected: BulkImportResult['rejected'], sent: ImportEntities): Promise<void> {
  console.warn(
    '[initialUpload] server rejected',
    rejected.length,
    'rows. Sample:',
    JSON.stringify(rejected.slice(0, 3)),
  );
  const notShared = new Set(
    rejected
      .filter(({ entity, code }) => entity === 'lists' && code === 'NOT_SHARED')
      .map(({ id }) => id.toLowerCase()),
  );
  for (const { entity, id, code, reason } of rejected) {
    if (code !== 'LIST_NOT_FOUND' || (entity !== 'tasks' && entity !== 'notes')) continue;
    const kind = entity === 'tasks' ? 'task' : 'note';
    const listId = sent[entity].find((row: ImportRow) => row.id === id)?.listId;
    if (listId && notShared.has(listId.toLowerCase())) {
      console.info(
        '[initialUpload] LIST_NOT_FOUND under a list shared with the user — left for its own push:',
        kind,
        id,
      );
      continue;
    }
    console.warn('[initialUpload] LIST_NOT_FOUND — healing locally:', kind, id, reason);
    try {
      await healOrphanListId(kind, id, 'insert');
    } catch (error) {
      console.warn('[initialUpload] healOrphanListId failed', kind, id, error);
    }
  }
}

export type InitialUploadResult =
  { skipped: true } | { skipped: false; imported: Record<ImportKind, number>; rejected: BulkImportResult['rejected'] };

/** Sends what the device held before its user signed in, once. A failed upload starts again with the next pass. */
export async function runInitialUploadIfNeeded(): Promise<InitialUploadResult> {
  const meta = await getSyncMeta();
  if (!meta || meta.initialUploadCompleted || !(await AuthManager.isAuthenticated())) return { skipped: true };

  const assertSameSession = sameSession();
  /** Throws once a sign-out has begun: what the phone keeps then has yet to go to the next user's account. */
  const assertSignedIn = () => {
    assertSameSession();
    if (isSignOutLatched()) throw new SyncClientChanged();
  };
  await promoteFirstLists();
  const rows = await selectRows();
  const chunks = Object.fromEntries(KINDS.map((kind) => [kind, chunkByLimits(rows[kind])])) as Record<
    ImportKind,
    ImportRow[][]
  >;
  const requests = Math.max(...KINDS.map((kind) => chunks[kind].length));
  const imported: Record<ImportKind, number> = { tasks: 0, lists: 0, notes: 0, scheduleOptions: 0 };
  const rejected: BulkImportResult['rejected'] = [];

  for (let i = 0; i < requests; i++) {
    const entities = Object.fromEntries(KINDS.map((kind) => [kind, chunks[kind][i] ?? []])) as ImportEntities;
    const counts = KINDS.map((kind) => `${kind}=${entities[kind].length}`);
    console.info('[initialUpload] /sync/import request', i + 1, 'of', requests, ...counts);
    const result = await bulkImportWithRetry(meta.clientId, entities, assertSignedIn);
    for (const kind of KINDS) imported[kind] += result.accepted?.[kind] ?? 0;
    rejected.push(...(result.rejected ?? []));
  }

  await assertSameClient(meta.clientId);
  assertSignedIn();
  if (rejected.length) {
    await settleRejections(rejected, rows);
    assertSignedIn();
  }
  // A sign-out reads this mark to see whether it may empty the phone. So the check comes right before this write.
  await setInitialUploadCompleted();
  return { skipped: false, imported, rejected };
}
