import type { TFunction } from 'i18next';
import type { AuthUser } from '../sync/authSlice';

const STORAGE_QUOTA_EXCEEDED = 'STORAGE_QUOTA_EXCEEDED';
/** Error code for a service whose own disk is full. */
export const STORAGE_FULL = 'STORAGE_FULL';

const UNITS = ['B', 'KB', 'MB', 'GB', 'TB'];

const toTenths = (value: number) => Math.round(value * 10) / 10;

function formatStorageBytes(bytes: unknown): string {
  let value = typeof bytes === 'number' && Number.isFinite(bytes) ? Math.max(0, bytes) : 0;
  let unit = 0;
  // The value is rounded before it is compared. Otherwise 1023.96 KB would be shown as "1024 KB".
  while (toTenths(value) >= 1024 && unit < UNITS.length - 1) {
    value /= 1024;
    unit++;
  }
  return `${toTenths(value)} ${UNITS[unit]}`;
}

/** Whether the account's quota or the service's disk has no room for a file; null for every other failure. */
export function storageRefusalKind(error: unknown): 'quota' | 'full' | null {
  const code = typeof error === 'object' ? (error as { code?: unknown } | null)?.code : undefined;
  if (code === STORAGE_QUOTA_EXCEEDED) return 'quota';
  return code === STORAGE_FULL ? 'full' : null;
}

export function storageRefusalMessage(error: unknown, translate: TFunction): string | null {
  const kind = storageRefusalKind(error);
  if (!kind) return null;
  if (kind === 'full') return translate('attachments.storage.serverFull');
  const { quotaBytes } = error as { quotaBytes?: unknown };
  return typeof quotaBytes === 'number' && quotaBytes > 0
    ? translate('attachments.storage.quotaWithSize', { quota: formatStorageBytes(quotaBytes) })
    : translate('attachments.storage.quota');
}

export interface StorageUsage {
  used: string;
  quota: string;
  full: boolean;
  pro: boolean;
  /** The used share of the quota, 0 to 1. */
  fraction: number;
}

/** Null while the service has not told how much the account may store. */
export function storageUsage(
  user: Pick<AuthUser, 'storageUsedBytes' | 'storageQuotaBytes' | 'storagePlan'> | null | undefined,
): StorageUsage | null {
  const { storageUsedBytes, storageQuotaBytes, storagePlan } = user ?? {};
  if (typeof storageUsedBytes !== 'number' || typeof storageQuotaBytes !== 'number' || storageQuotaBytes <= 0)
    return null;
  const usedBytes = Math.max(0, storageUsedBytes);
  return {
    used: formatStorageBytes(usedBytes),
    quota: formatStorageBytes(storageQuotaBytes),
    full: usedBytes >= storageQuotaBytes,
    pro: storagePlan === 'pro',
    fraction: Math.min(1, usedBytes / storageQuotaBytes),
  };
}

export function sameStorageUsage(a: StorageUsage | null, b: StorageUsage | null): boolean {
  if (!a || !b) return a === b;
  return (['used', 'quota', 'full', 'pro', 'fraction'] as const).every((field) => a[field] === b[field]);
}
