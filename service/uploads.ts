import type { Accounts } from './accounts';
import { type Files, thumbnailOf, type UploadTicket } from './files';
import { Refusal } from './refusal';
import type { Rights } from './rights';
import { recordKey, type Tables } from './tables';

export const expired = () => new Refusal(403, 'ADDRESS_EXPIRED', 'The address is no longer valid');

interface Held {
  id: string;
  bytes: number;
}

/** Takes in the bytes of files, as long as their sender may add them and the account has room on the disk. */
export class Uploads {
  /** What is being sent at the moment. */
  readonly #arriving = new Set<{ accountId: string; bytes: number }>();

  constructor(
    private readonly tables: Tables,
    private readonly accounts: Accounts,
    private readonly rights: Rights,
    private readonly files: Files,
  ) {}

  async receive(ticket: UploadTicket, content: ReadableStream<Uint8Array> | null): Promise<void> {
    const { name, maxBytes, sessionId, attachmentId } = ticket;
    if (!this.#isOpen(ticket)) throw expired();
    const arriving = { accountId: this.tables.sessions.get(sessionId)!.accountId, bytes: maxBytes };
    const deleted = this.checkRoom(arriving.accountId, maxBytes);
    this.#arriving.add(arriving);
    try {
      for (const { id } of deleted) await this.drop(id);
      // The right to send it can end on the way.
      await this.files.write(ticket, content, () => {
        if (!this.#isOpen(ticket)) throw expired();
      });
    } finally {
      this.#arriving.delete(arriving);
    }
    const attachment = attachmentId && this.tables.attachments.get(attachmentId);
    if (attachment)
      this.tables.attachments.put(attachment.id, { ...attachment, arrived: [...(attachment.arrived ?? []), name] });
  }

  /**
   * Everything that an account has sent counts against its quota, also what nobody confirmed. Files of deleted items only
   * wait for an undo: gives those that have to go to make the room.
   */
  checkRoom(accountId: string, bytes: number): Held[] {
    const { storageQuotaBytes: quotaBytes } = this.accounts.get(accountId);
    const deleted: Held[] = [];
    let usedBytes = 0;
    for (const one of this.#arriving) if (one.accountId === accountId) usedBytes += one.bytes;
    for (const attachment of this.tables.attachments.values()) {
      if (attachment.uploaderId !== accountId) continue;
      const { id, confirmed } = attachment;
      const held = { id, bytes: (this.files.sizeOf(id) ?? 0) + (this.files.sizeOf(thumbnailOf(id)) ?? 0) };
      if (confirmed && !this.accounts.takesRoom(attachment)) deleted.push(held);
      else usedBytes += held.bytes;
    }
    if (usedBytes + bytes > quotaBytes)
      throw new Refusal(413, 'STORAGE_QUOTA_EXCEEDED', 'Your storage is full.', { usedBytes, quotaBytes });
    let heldBytes = deleted.reduce((sum, held) => sum + held.bytes, usedBytes + bytes);
    return deleted.filter((held) => {
      const isInTheWay = heldBytes > quotaBytes;
      if (isInTheWay) heldBytes -= held.bytes;
      return isInTheWay;
    });
  }

  /** Devices remove what they hold of a confirmed file when they hear that it was deleted. */
  async drop(attachmentId: string): Promise<void> {
    const attachment = this.tables.attachments.get(attachmentId);
    if (attachment?.ownerId && this.tables.accounts.get(attachment.ownerId)) {
      const { ownerId, entityType, entityId } = attachment;
      this.tables.deletedAttachments(ownerId).put(attachmentId, recordKey(entityType, entityId));
    }
    this.tables.attachments.remove(attachmentId);
    await this.files.remove(attachmentId, thumbnailOf(attachmentId));
  }

  /** An address takes one file, and none once the session, or the right to change the item, has ended. */
  #isOpen({ name, sessionId, attachmentId }: UploadTicket): boolean {
    if (!this.tables.sessions.get(sessionId)) return false;
    if (!attachmentId) return true;
    const attachment = this.tables.attachments.get(attachmentId);
    if (!attachment || attachment.confirmed || attachment.arrived?.includes(name)) return false;
    const { uploaderId, entityType, entityId } = attachment;
    // The item may still be on its way.
    const item = this.rights.recordFor(uploaderId, entityType, entityId);
    return !item || this.rights.mayChange(item, uploaderId);
  }
}
