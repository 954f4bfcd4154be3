import type { SyncChange } from '../db/records';
import { isRecord } from '../lib/keyed';
import { api } from './apiClient';
import { complete } from './completeAnswer';

/** The limits of one import request, for each kind of row. */
export const BULK_IMPORT_MAX_ROWS = 5000;
export const BULK_IMPORT_MAX_BYTES = 4_194_304;

export interface SyncRefusal {
  code: string;
  entityType: SyncChange['entityType'];
  entityId: string;
  reason?: string;
  /** The people that the task cannot be assigned to. */
  assigneeUserIds?: string[];
}

export interface SyncPushResult {
  accepted?: unknown[];
  /** Changes for which the service kept its own version. */
  conflicts?: Array<{ serverVersion: SyncChange }>;
  /** Changes that the service refuses for good. */
  rejected?: SyncRefusal[];
  /** Changes that failed temporarily. They stay pending and are sent again. */
  failed?: SyncRefusal[];
  cursor?: string | null;
}

export interface SyncPullPage {
  changes: SyncChange[];
  cursor: string | null;
  hasMore: boolean;
  /** Pulls include the rows that a share adds or removes, so no full re-pull is needed for them. */
  followsShares?: boolean;
}

export type ImportKind = 'tasks' | 'lists' | 'notes' | 'scheduleOptions';
export type ImportRow = { id: string; listId?: string | null } & Record<string, unknown>;

export interface BulkImportRequest {
  clientId: string;
  entities: Record<ImportKind, ImportRow[]>;
}

export interface BulkImportResult {
  accepted: Record<ImportKind, number>;
  rejected: Array<{ entity: ImportKind; id: string; code: string; reason?: string }>;
}

const isListOrAbsent = (value: unknown) => value == null || Array.isArray(value);

const isPushResult = ({ accepted, conflicts, rejected, failed }: Record<string, unknown>) =>
  Array.isArray(accepted) && [conflicts, rejected, failed].every(isListOrAbsent);

const isPullPage = ({ changes, cursor, hasMore }: Record<string, unknown>) =>
  Array.isArray(changes) && typeof hasMore === 'boolean' && (cursor === null || typeof cursor === 'string');

const isImportResult = ({ accepted, rejected }: Record<string, unknown>) =>
  isRecord(accepted) && isListOrAbsent(rejected);

export interface AccountStatus {
  hasExistingData: boolean;
}

export const syncApi = {
  push: async (clientId: string, changes: SyncChange[]): Promise<SyncPushResult> =>
    complete((await api.post('/sync/push', { clientId, changes })).data, isPushResult),

  pull: async (cursor: string | null, limit = 500): Promise<SyncPullPage> =>
    complete((await api.post('/sync/pull', { cursor, limit })).data, isPullPage),

  bulkImport: async (clientId: string, entities: BulkImportRequest['entities']): Promise<BulkImportResult> =>
    complete((await api.post('/sync/import', { clientId, entities } satisfies BulkImportRequest)).data, isImportResult),

  getAccountStatus: async (): Promise<AccountStatus> =>
    complete(
      (await api.get('/sync/account-status')).data,
      ({ hasExistingData }) => typeof hasExistingData === 'boolean',
    ),
};
