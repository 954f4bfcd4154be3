import { randomUUID } from 'node:crypto';
import { idFromName, isUuidV4, NOTE_ATTACHMENT_ID_NAMESPACE } from '../src/lib/ids';
import type { Accounts } from './accounts';
import { type Fields, optionalText, optionalWholeNumber, textOf, wholeNumberOf } from './fields';
import type { Files } from './files';
import { notFound, Refusal } from './refusal';
import type { Rights } from './rights';
import type { StoredAttachment, Tables } from './tables';

const MAX_FILE_BYTES = 50 * 1024 * 1024;
const MAX_THUMBNAIL_BYTES = 5 * 1024 * 1024;
const MAX_ATTACHMENTS_PER_TASK = 5;
const MAX_DIMENSION = 32_767;
const MAX_DURATION_MS = 6 * 60 * 60 * 1000;

export type AttachmentHolder = StoredAttachment['entityType'];

const thumbnailOf = (id: string) => `${id}.thumbnail`;

/** Files of tasks and notes: announced, uploaded, then confirmed, from when on everybody who sees the item sees them. */
export class Attachments {
  constructor(
    private readonly tables: Tables,
    private readonly accounts: Accounts,
    private readonly rights: Rights,
    private readonly files: Files,
  ) {}

  /** The item may still be on its way with a push, so only the confirmation insists on it. */
  announce(accountId: string, entityType: AttachmentHolder, request: Fields, origin: string) {
    const entityId = textOf(request, `${entityType}Id`, 100);
    const sizeBytes = wholeNumberOf(request, 'sizeBytes', 0, Number.MAX_SAFE_INTEGER);
    if (sizeBytes > MAX_FILE_BYTES) throw new Refusal(413, 'FILE_TOO_LARGE', 'Files can be at most 50 MB.');
    if (this.rights.recordFor(accountId, entityType, entityId)) this.#checkWrite(accountId, entityType, entityId);
    this.#checkRoom(accountId, entityType, entityId, sizeBytes);

    const id = entityType === 'note' ? noteAttachmentId(request) : randomUUID();
    const before = this.tables.attachments.get(id);
    if (before && (before.uploaderId !== accountId || before.entityId !== entityId))
      throw new Refusal(409, 'ATTACHMENT_EXISTS', 'The attachment belongs to something else');
    const thumbnailMimeType = optionalText(request, 'thumbnailMimeType', 100);
    this.tables.attachments.put(id, {
      id,
      uploaderId: accountId,
      entityType,
      entityId,
      fileName: textOf(request, 'fileName', 500),
      mimeType: textOf(request, 'mimeType', 200),
      sizeBytes,
      thumbnailMimeType,
      width: optionalWholeNumber(request, 'width', 1, MAX_DIMENSION),
      height: optionalWholeNumber(request, 'height', 1, MAX_DIMENSION),
      durationMs: optionalWholeNumber(request, 'durationMs', 1, MAX_DURATION_MS),
      createdAt: new Date().toISOString(),
      confirmed: false,
    });
    const uploadUrl = this.files.uploadUrl(origin, { name: id, maxBytes: sizeBytes });
    if (!thumbnailMimeType) return { attachmentId: id, uploadUrl };
    const thumbnail = { name: thumbnailOf(id), maxBytes: MAX_THUMBNAIL_BYTES };
    return { attachmentId: id, uploadUrl, thumbnailUploadUrl: this.files.uploadUrl(origin, thumbnail) };
  }

  async confirm(accountId: string, entityType: AttachmentHolder, attachmentId: string): Promise<StoredAttachment> {
    const sizeBytes = await this.files.sizeOf(this.#announced(accountId, entityType, attachmentId).id);
    const hasThumbnail = (await this.files.sizeOf(thumbnailOf(attachmentId))) !== null;
    const attachment = this.#announced(accountId, entityType, attachmentId);
    this.#checkWrite(accountId, entityType, attachment.entityId);
    if (sizeBytes === null) throw new Refusal(400, 'FILE_NOT_UPLOADED', 'File not uploaded');
    if (attachment.confirmed) return attachment;
    this.#checkRoom(accountId, entityType, attachment.entityId, sizeBytes);
    const thumbnailMimeType = hasThumbnail ? attachment.thumbnailMimeType : null;
    return this.tables.attachments.put(attachmentId, { ...attachment, sizeBytes, thumbnailMimeType, confirmed: true });
  }

  list(accountId: string, taskId: string) {
    this.#checkRead(accountId, 'task', taskId);
    return this.#confirmedOf('task', taskId).map((attachment) => ({
      id: attachment.id,
      fileName: attachment.fileName,
      mimeType: attachment.mimeType,
      sizeBytes: attachment.sizeBytes,
      hasThumbnail: attachment.thumbnailMimeType !== null,
      createdAt: attachment.createdAt,
      width: attachment.width,
      height: attachment.height,
      durationMs: attachment.durationMs,
    }));
  }

  download(accountId: string, entityType: AttachmentHolder, entityId: string, attachmentId: string, origin: string) {
    this.#checkRead(accountId, entityType, entityId);
    const attachment = this.#attachmentOf(entityType, entityId, attachmentId);
    if (!attachment.confirmed) throw notFound('Attachment');
    const { id, mimeType, thumbnailMimeType, width, height, durationMs } = attachment;
    const { url, expiresAt } = this.files.downloadUrl(origin, { name: id, mimeType });
    const thumbnail =
      thumbnailMimeType && this.files.downloadUrl(origin, { name: thumbnailOf(id), mimeType: thumbnailMimeType });
    return { downloadUrl: url, thumbnailUrl: thumbnail ? thumbnail.url : null, expiresAt, width, height, durationMs };
  }

  async remove(accountId: string, entityType: AttachmentHolder, entityId: string, attachmentId: string): Promise<void> {
    const attachment = this.#attachmentOf(entityType, entityId, attachmentId);
    // What never got confirmed is its uploader's alone, also when the item is still unknown here.
    if (attachment.confirmed || attachment.uploaderId !== accountId) this.#checkWrite(accountId, entityType, entityId);
    this.tables.attachments.remove(attachmentId);
    await this.files.remove(attachmentId, thumbnailOf(attachmentId));
  }

  setDimensions(accountId: string, noteId: string, attachmentId: string, meta: Fields): void {
    this.#checkRead(accountId, 'note', noteId);
    const attachment = this.#attachmentOf('note', noteId, attachmentId);
    const width = wholeNumberOf(meta, 'width', 1, MAX_DIMENSION);
    const height = wholeNumberOf(meta, 'height', 1, MAX_DIMENSION);
    this.tables.attachments.put(attachmentId, { ...attachment, width, height });
  }

  async forget(accountId: string): Promise<void> {
    for (const { id, uploaderId } of [...this.tables.attachments.values()]) {
      if (uploaderId !== accountId) continue;
      this.tables.attachments.remove(id);
      await this.files.remove(id, thumbnailOf(id));
    }
  }

  #confirmedOf(entityType: AttachmentHolder, entityId: string): StoredAttachment[] {
    return [...this.tables.attachments.values()].filter(
      (attachment) => attachment.confirmed && attachment.entityId === entityId && attachment.entityType === entityType,
    );
  }

  #attachmentOf(entityType: AttachmentHolder, entityId: string, id: string): StoredAttachment {
    const attachment = this.tables.attachments.get(id.toLowerCase());
    if (attachment?.entityId !== entityId || attachment.entityType !== entityType) throw notFound('Attachment');
    return attachment;
  }

  #announced(accountId: string, entityType: AttachmentHolder, id: string): StoredAttachment {
    const attachment = this.tables.attachments.get(id);
    if (attachment?.uploaderId !== accountId || attachment.entityType !== entityType) throw notFound('Attachment');
    return attachment;
  }

  #checkRead(accountId: string, entityType: AttachmentHolder, entityId: string): void {
    const record = this.rights.recordFor(accountId, entityType, entityId);
    if (!record || !this.rights.accessTo(record, accountId)) throw notFound(entityType === 'task' ? 'Task' : 'Note');
  }

  #checkWrite(accountId: string, entityType: AttachmentHolder, entityId: string): void {
    const record = this.rights.recordFor(accountId, entityType, entityId);
    // Clients know this refusal by its words and try again after their next push.
    if (!record) throw new Refusal(400, 'ITEM_NOT_FOUND', entityType === 'task' ? 'Task not found' : 'Note not found');
    const access = this.rights.accessTo(record, accountId);
    if (!access) throw new Refusal(403, 'NOT_SHARED', 'This is no longer shared with you.');
    if (access.role === 'viewer') throw new Refusal(403, 'READ_ONLY', 'You can only view this.');
  }

  #checkRoom(accountId: string, entityType: AttachmentHolder, entityId: string, sizeBytes: number): void {
    if (entityType === 'task' && this.#confirmedOf('task', entityId).length >= MAX_ATTACHMENTS_PER_TASK)
      throw new Refusal(400, 'TOO_MANY_ATTACHMENTS', `Maximum of ${MAX_ATTACHMENTS_PER_TASK} attachments per task`);
    const usedBytes = this.accounts.storageUsedBy(accountId);
    const quotaBytes = this.accounts.get(accountId).storageQuotaBytes;
    if (usedBytes + sizeBytes > quotaBytes)
      throw new Refusal(413, 'STORAGE_QUOTA_EXCEEDED', 'Your storage is full.', { usedBytes, quotaBytes });
  }
}

/** The device names the attachment before it is uploaded; the seed proves that the id was made for it. */
function noteAttachmentId(request: Fields): string {
  const id = optionalText(request, 'attachmentId', 100)?.toLowerCase();
  const seed = optionalText(request, 'attachmentIdSeed', 100)?.toLowerCase();
  if (!id || !seed) return randomUUID();
  if (!isUuidV4(seed) || idFromName(seed, NOTE_ATTACHMENT_ID_NAMESPACE) !== id)
    throw new Refusal(400, 'ATTACHMENT_ID_MISMATCH', 'The attachment id does not belong to its seed');
  return id;
}
