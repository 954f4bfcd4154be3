import { randomUUID } from 'node:crypto';
import { NEW_LIST_COLORS, SEEDED_LISTS, seedSortKeys } from '../src/db/seeds';
import type { Accounts } from './accounts';
import type { Feeds } from './feeds';
import type { SyncRecord, Tables } from './tables';

/**
 * The lists that every account starts with. Devices also start with lists of these names. When they sign in, they merge
 * their own lists into the account's, and upload only those that the user has filled or changed.
 */
export class DefaultLists {
  constructor(
    private readonly tables: Tables,
    private readonly accounts: Accounts,
    private readonly feeds: Feeds,
  ) {}

  addOnce(accountId: string): void {
    if (this.accounts.get(accountId).hasDefaultLists) return;
    this.accounts.change(accountId, { hasDefaultLists: true });
    const records = this.tables.records(accountId);
    const names = new Set<string>();
    for (const { entityType, deletedAt, payload } of records.values())
      if (entityType === 'list' && !deletedAt) names.add(String(payload.list).trim().toLowerCase());

    const sortKeys = seedSortKeys(SEEDED_LISTS.length);
    const now = new Date().toISOString();
    for (const [index, { list }] of SEEDED_LISTS.entries()) {
      if (names.has(list.toLowerCase())) continue;
      const record: SyncRecord = {
        ownerId: accountId,
        entityType: 'list',
        entityId: randomUUID(),
        payload: {
          list,
          color: NEW_LIST_COLORS[index],
          hiddenFromAll: false,
          sortKey: sortKeys[index],
          sortKeyUpdatedAt: now,
        },
        stamps: {},
        changedAt: now,
        deletedAt: null,
        authorUserId: null,
        lastEditedByUserId: null,
        isDefault: true,
      };
      this.tables.putRecord(record);
      this.feeds.tell(accountId, record, null);
    }
  }
}
