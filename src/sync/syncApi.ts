import type { SyncChange } from '../db/records';
import { api } from './apiClient';

/** The limits of one import request, for each kind of row. */
export const BULK_IMPORT_MAX_ROWS = 5000;
export const BULK_IMPORT_MAX_BYTES = 4_194_304;

export interface SyncRefusal {
  code: string;
  entityType: SyncChange['entityType'];
  entityId: string;
  reason?: string;
}

export interface SyncPushResult {
  accepted?: unknown[];
  /** Changes for which the service kept its own version. */
  conflicts?: Array<{ serverVersion: SyncChange }>;
  /** Refused for good. */
  rejected?: SyncRefusal[];
  /** Failed for a passing reason; they stay pending. */
  failed?: SyncRefusal[];
  cursor?: string | null;
}

export interface SyncPullPage {
  changes: SyncChange[];
  cursor: string | null;
  hasMore: boolean;
}

export type ImportKind = 'tasks' | 'lists' | 'notes' | 'scheduleOptions';
export type ImportRow = { id: string; listId?: string | null } & Record<string, unknown>;
export type ImportEntities = Record<ImportKind, ImportRow[]>;

export interface BulkImportResult {
  accepted: Record<ImportKind, number>;
  rejected: Array<{ entity: ImportKind; id: string; code: string; reason?: string }>;
}

export const syncApi = {
  push: async (clientId: string, changes: SyncChange[]): Promise<SyncPushResult> =>
    (await api.post('/sync/push', { clientId, changes })).data,

  pull: async (cursor: string | null, limit = 500): Promise<SyncPullPage> =>
    (await api.post('/sync/pull', { cursor, limit })).data,

  bulkImport: async (clientId: string, entities: ImportEntities): Promise<BulkImportResult> =>
    (await api.post('/sync/import', { clientId, entities })).data,

  getAccountStatus: async (): Promise<{ hasExistingData: boolean }> => (await api.get('/sync/account-status')).data,
};
