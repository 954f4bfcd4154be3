import { type FeedEntry, recordKey, type SyncRecord, type Tables } from './tables';

const isForeign = (entry: FeedEntry, clientId: string, after: number) =>
  (entry.clientId === clientId ? entry.foreignPosition : entry.position) > after;

/**
 * The order in which each user hears of changes. A record stands once in a feed, at its newest change, so reading a
 * feed from its start brings everything that there is.
 */
export class Feeds {
  #last = 0;

  constructor(private readonly tables: Tables) {
    for (const { id } of tables.accounts.values()) this.#last = Math.max(this.#last, this.head(id));
  }

  /** The position of the newest entry. */
  head(accountId: string): number {
    let head = 0;
    for (const { position } of this.tables.feed(accountId).values()) head = position;
    return head;
  }

  /** `clientId` is the device that made the change, null when it was no device's change. */
  tell(accountId: string, record: SyncRecord, clientId: string | null): void {
    const feed = this.tables.feed(accountId);
    const key = recordKey(record.entityType, record.entityId);
    const before = feed.get(key);
    const foreignPosition = before?.clientId === clientId ? before.foreignPosition : (before?.position ?? 0);
    // Removed first, so that it becomes the last entry.
    feed.remove(key);
    feed.put(key, {
      position: ++this.#last,
      ownerId: record.ownerId,
      clientId,
      foreignPosition,
      changedAt: new Date().toISOString(),
    });
  }

  /** The entries after a position, oldest first, and whether more follow. */
  page(accountId: string, after: number, limit: number): { entries: Array<[string, FeedEntry]>; hasMore: boolean } {
    const entries: Array<[string, FeedEntry]> = [];
    for (const item of this.tables.feed(accountId)) {
      if (item[1].position <= after) continue;
      if (entries.length === limit) return { entries, hasMore: true };
      entries.push(item);
    }
    return { entries, hasMore: false };
  }

  /** Whether anybody but this device changed something after the position. */
  hasForeignChange(accountId: string, clientId: string, after: number): boolean {
    for (const entry of this.tables.feed(accountId).values()) if (isForeign(entry, clientId, after)) return true;
    return false;
  }

  /** The same for a single record. */
  hasForeignChangeOf(
    { entityType, entityId }: SyncRecord,
    accountId: string,
    clientId: string,
    after: number,
  ): boolean {
    const entry = this.tables.feed(accountId).get(recordKey(entityType, entityId));
    return !!entry && isForeign(entry, clientId, after);
  }
}
