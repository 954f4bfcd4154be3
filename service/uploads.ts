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

/** Receives uploaded files, as long as the sender may add them and the account's quota has room. */
export class Uploads {
  /** Uploads in progress, each counted with its maximum size. */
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
      // Checked again at the end, as the right to send the file can end during the upload.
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
   * Throws when `bytes` more would exceed the account's quota. Unconfirmed files count against it, but files of deleted
   * items do not, as they are kept only for an undo. Returns the files of deleted items that must go to make room.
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

  /** Deletes a file. If it was confirmed, the delete is recorded, which makes devices delete their copies. */
  async drop(attachmentId: string): Promise<void> {
    const attachment = this.tables.attachments.get(attachmentId);
    if (attachment?.ownerId && this.tables.accounts.get(attachment.ownerId)) {
      const { ownerId, entityType, entityId } = attachment;
      this.tables.deletedAttachments(ownerId).put(attachmentId, recordKey(entityType, entityId));
    }
    this.tables.attachments.remove(attachmentId);
    await this.files.remove(attachmentId, thumbnailOf(attachmentId));
  }

  /** Whether an upload URL still works: for one upload, while the session lasts and the user may change the item. */
  #isOpen({ name, sessionId, attachmentId }: UploadTicket): boolean {
    if (!this.tables.sessions.get(sessionId)) return false;
    if (!attachmentId) return true;
    const attachment = this.tables.attachments.get(attachmentId);
    if (!attachment || attachment.confirmed || attachment.arrived?.includes(name)) return false;
    const { uploaderId, entityType, entityId } = attachment;
    // The upload may go on for an unknown task or note, which may not have been pushed yet.
    const item = this.rights.recordFor(uploaderId, entityType, entityId);
    return !item || this.rights.mayChange(item, uploaderId);
  }
}
