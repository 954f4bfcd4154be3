import { stagedAvatarOf } from './avatars';
import { type Files, thumbnailOf } from './files';
import type { Store } from './store';
import { recordKey, type StoredAttachment, type Tables } from './tables';

const HOUR_MS = 60 * 60 * 1000;
const DAY_MS = 24 * HOUR_MS;
/** Unconfirmed files are kept this long. By then their upload URL has expired, and a retry gets a new one. */
const UNCONFIRMED_AFTER_MS = DAY_MS;
/** Files of deleted items are kept this long: an offline device may undo the delete, and clocks can be days off. */
const DELETED_AFTER_MS = 30 * DAY_MS;
/** Files to which no attachment or account refers are kept this long, as they may still be uploading. */
const UNOWNED_AFTER_MS = HOUR_MS;

/** Garbage collection of uploaded files that nobody can reach any more, but that no device has deleted. */
export class Leftovers {
  #timer: ReturnType<typeof setInterval> | undefined;

  constructor(
    private readonly store: Store,
    private readonly tables: Tables,
    private readonly files: Files,
  ) {}

  removeHourly(): void {
    const remove = () => this.remove().catch((error) => console.warn('[service] leftovers not removed', error));
    this.#timer = setInterval(remove, HOUR_MS);
    void remove();
  }

  stop(): void {
    clearInterval(this.#timer);
  }

  async remove(now = Date.now()): Promise<void> {
    this.store.assertOwnFolder();
    const { attachments } = this.tables;
    for (const attachment of [...attachments.values()])
      if (this.#isLeft(attachment, now)) {
        attachments.remove(attachment.id);
        await this.files.remove(attachment.id, thumbnailOf(attachment.id));
      }
    this.store.commit();
    for (const { name, changedAt } of await this.files.list())
      if (now - changedAt > UNOWNED_AFTER_MS && !this.#isOwned(name)) await this.files.remove(name);
  }

  #isLeft({ confirmed, createdAt, ownerId, entityType, entityId }: StoredAttachment, now: number): boolean {
    if (!confirmed) return now - Date.parse(createdAt) > UNCONFIRMED_AFTER_MS;
    const item = this.tables.records(ownerId!).get(recordKey(entityType, entityId));
    return !item || (!!item.deletedAt && now - Date.parse(item.deletedAt) > DELETED_AFTER_MS);
  }

  #isOwned(name: string): boolean {
    const { attachments, accounts } = this.tables;
    const [id] = name.split('.');
    if (attachments.get(id)) return name === id || name === thumbnailOf(id);
    return [...accounts.values()].some((account) => name === account.avatar || name === stagedAvatarOf(account.id));
  }
}
