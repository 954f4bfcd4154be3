import type { Store } from './store';
import { type FeedEntry, recordKey, type SyncRecord, type Tables } from './tables';

const isForeign = (entry: FeedEntry, clientId: string, after: number) =>
  (entry.clientId === clientId ? entry.foreignPosition : entry.position) > after;

/** The place of a record in the order of an initial sync: nearest to today first, then by its position in the feed. */
type Place = readonly [distance: number, position: number];

/** How far an initial sync has come. */
export interface FirstLook {
  head: number;
  /** The day on which the initial sync began, as YYYY-MM-DD. */
  today: string;
  after: Place;
}

export const beginningAt = (head: number, today: string): FirstLook => ({ head, today, after: [-1, 0] });

const comparePlaces = (a: Place, b: Place) => a[0] - b[0] || a[1] - b[1];

const DAY_MS = 24 * 60 * 60 * 1000;
/** Deleted records get this distance, which sends them last: a device in its first sync has nothing to delete. */
const AT_THE_END = 1_000_000;
/** Days that are added to the distance of a note. Notes are long, so they come after the tasks of the next days. */
const NOTES_LATER = 2;

const BEHIND_LISTS = 1;
/**
 * The first answer of an initial sync holds the rows up to this distance, as they may be visible when the app opens.
 * These are today's rows and those one day away, since a phone's date can differ from the service's.
 */
const ON_FIRST_PAGE = BEHIND_LISTS + 1;

/**
 * The distance of a record from today in days. Lists and settings have 0, which sends them first. Even deleted lists
 * have 0: a device that deleted a list's rows before it knew of the list's delete would lose unsent edits of the rows.
 * Open rows of past days count as today's, as phones move them to today.
 */
function distanceFrom(today: string, record: SyncRecord | undefined): number {
  if (!record || (record.deletedAt && record.entityType !== 'list')) return AT_THE_END;
  const { dateString, completed, archivedDate } = record.payload;
  if (typeof dateString !== 'string') return 0;
  const isNote = record.entityType === 'note';
  const isLeft = dateString < today && !(isNote ? archivedDate : completed);
  const days = isLeft ? 0 : Math.abs(Date.parse(dateString) - Date.parse(today)) / DAY_MS;
  return BEHIND_LISTS + (days || 0) + (isNote ? NOTES_LATER : 0);
}

/**
 * Each user's feed of changed records, oldest change first. A record appears only once, with its newest change. So
 * reading a feed from its start brings all records.
 */
export class Feeds {
  #last = 0;
  /** The newest position that is stored on the disk. */
  #stored = 0;
  /** By account, the order of a running initial sync, cached for its next pages. */
  readonly #orders = new Map<string, { look: FirstLook; places: Array<{ key: string; place: Place }> }>();

  constructor(
    private readonly store: Store,
    private readonly tables: Tables,
  ) {
    for (const { id } of tables.accounts.values()) this.#last = Math.max(this.#last, this.head(id));
    this.#stored = this.#last;
  }

  /** Devices are sent changes up to this position. On a full disk, later ones are not stored yet and could be lost. */
  get end(): number {
    return this.store.isFull ? this.#stored : this.#last;
  }

  /** The position of the newest entry in the account's feed. */
  head(accountId: string): number {
    let head = 0;
    for (const { position } of this.tables.feed(accountId).values()) head = position;
    return head;
  }

  /**
   * Adds a changed record to the account's feed. `clientId` is null unless one of its own devices made the change.
   *
   * If one phone has brought its rows to two accounts, both have records with the same ids. Those that the other one
   * shares must not take the place of the user's own.
   */
  tell(accountId: string, record: SyncRecord, clientId: string | null): void {
    const feed = this.tables.feed(accountId);
    const key = recordKey(record.entityType, record.entityId);
    const before = feed.get(key);
    const own = before?.ownerId === accountId ? this.tables.records(accountId).get(key) : undefined;
    if (own && !own.deletedAt && record.ownerId !== accountId) return;
    const foreignPosition = before?.clientId === clientId ? before.foreignPosition : (before?.position ?? 0);
    // Removed first, so that the record's new entry becomes the last of the feed.
    feed.remove(key);
    feed.put(key, {
      position: ++this.#last,
      ownerId: record.ownerId,
      clientId,
      foreignPosition,
      changedAt: new Date().toISOString(),
    });
    this.store.afterCommit(() => {
      this.#stored = this.#last;
    });
  }

  /** The entries after a position, oldest first, and whether more follow. */
  page(accountId: string, after: number, limit: number): { entries: Array<[string, FeedEntry]>; hasMore: boolean } {
    const entries: Array<[string, FeedEntry]> = [];
    for (const item of this.tables.feed(accountId)) {
      if (item[1].position <= after || item[1].position > this.end) continue;
      if (entries.length === limit) return { entries, hasMore: true };
      entries.push(item);
    }
    return { entries, hasMore: false };
  }

  /**
   * A page of an initial sync: everything up to `head`, nearest to `today` first. Records that change meanwhile get a
   * later position and follow afterwards. The others keep their order, even if the service restarts between two pages.
   */
  firstPage(accountId: string, look: FirstLook, limit: number) {
    const feed = this.tables.feed(accountId);
    const rest = this.#orderFor(accountId, look).filter(
      ({ key, place }) => comparePlaces(place, look.after) > 0 && feed.get(key)?.position === place[1],
    );
    // The very first answer is a short one, so that the user sees something soon.
    const isBeginning = look.after[0] < 0;
    const seenFirst = isBeginning ? rest.findLastIndex(({ place }) => place[0] <= ON_FIRST_PAGE) + 1 : 0;
    const page = rest.slice(0, Math.min(seenFirst || limit, limit));
    const next: FirstLook | null = rest.length > page.length ? { ...look, after: page.at(-1)!.place } : null;
    if (!next) this.#orders.delete(accountId);
    return { entries: page.map(({ key }): [string, FeedEntry] => [key, feed.get(key)!]), next };
  }

  #orderFor(accountId: string, look: FirstLook) {
    const known = this.#orders.get(accountId);
    if (known?.look.head === look.head && known.look.today === look.today) return known.places;
    const places: Array<{ key: string; place: Place }> = [];
    for (const [key, { position, ownerId }] of this.tables.feed(accountId))
      if (position <= look.head)
        places.push({ key, place: [distanceFrom(look.today, this.tables.records(ownerId).get(key)), position] });
    places.sort((a, b) => comparePlaces(a.place, b.place));
    this.#orders.set(accountId, { look, places });
    return places;
  }

  /** Whether anybody but this device changed something after the position. */
  hasForeignChange(accountId: string, clientId: string, after: number): boolean {
    for (const entry of this.tables.feed(accountId).values()) if (isForeign(entry, clientId, after)) return true;
    return false;
  }

  /** Whether anybody but this device changed this record after the position. */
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
