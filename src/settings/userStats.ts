import { parseUtcMillis } from '../db/values';
import { formatShortMonthDay, fromMarkingFormat } from '../lib/dates';
import { isRecord } from '../lib/keyed';
import { device } from '../platform/device';
import { api } from '../sync/apiClient';
import { complete } from '../sync/completeAnswer';

export interface DayCount {
  /** The day as a key, such as "2024-03-05". */
  date: string;
  count: number;
}

interface FileCount {
  count: number;
  bytes: number;
}

/** Statistics of the account, as the service counts them. */
export interface UserStats {
  tasks: {
    created: number;
    completed: number;
    completionRate: number;
    open: number;
    pinned: number;
    trashed: number;
  };
  activity: {
    /** Oldest day first. */
    heatmap?: DayCount[];
    currentStreak: number;
    longestStreak: number;
    busiestDay?: DayCount | null;
  };
  notes: { total: number; archived: number; trashed: number };
  bookmarks: { total: number; trashed: number };
  lists: { total: number; trashed: number };
  storage: {
    totalBytes: number;
    fileCount: number;
    images: FileCount;
    files: FileCount;
    largest?: { fileName: string; bytes: number } | null;
  };
  devices: { total: number; platforms: Array<{ platform: string; count: number }> };
  memberSince: string;
  daysActive: number;
}

function timeZoneQuery(): string {
  try {
    const zone = device().locale.timeZone();
    return zone ? `?timezone=${encodeURIComponent(zone)}` : '';
  } catch {
    // The time zone is unknown. The service then counts days in its own time zone.
    return '';
  }
}

const GROUPS = ['tasks', 'activity', 'notes', 'bookmarks', 'lists', 'storage', 'devices'];

export async function getUserStats(): Promise<UserStats> {
  const { data } = await api.get<UserStats>(`/stats${timeZoneQuery()}`);
  return complete(data, (stats) => {
    const { storage, devices } = stats as { storage?: UserStats['storage']; devices?: UserStats['devices'] };
    return (
      GROUPS.every((group) => isRecord(stats[group])) &&
      isRecord(storage?.images) &&
      isRecord(storage.files) &&
      Array.isArray(devices?.platforms)
    );
  });
}

/** Formats a day such as "Mar 5". A key that is not a valid day is returned as it is. */
export function formatDayLabel(dayKey: string): string {
  const day = fromMarkingFormat(dayKey).getTime();
  return Number.isNaN(day) ? dayKey : formatShortMonthDay(day);
}

/** Formats a month such as "March 2024". A text that is not a timestamp is returned as it is. */
export function formatMonthYear(timestamp: string, language: string): string {
  try {
    return new Intl.DateTimeFormat(language, { month: 'long', year: 'numeric' }).format(parseUtcMillis(timestamp));
  } catch {
    return timestamp;
  }
}
