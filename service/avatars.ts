import { randomUUID } from 'node:crypto';
import type { Accounts } from './accounts';
import type { Files } from './files';
import { Refusal } from './refusal';
import type { Session } from './tables';

const MAX_AVATAR_BYTES = 2 * 1024 * 1024;
/** One byte more than allowed may come in, so that the confirmation can say what was wrong. */
const MAX_UPLOAD_BYTES = MAX_AVATAR_BYTES + 1;

/** The MIME type by the first bytes; null for anything that is no picture. */
export function pictureTypeOf(start: Buffer): string | null {
  const text = start.toString('latin1');
  if (text.startsWith('\xff\xd8\xff')) return 'image/jpeg';
  if (text.startsWith('\x89PNG')) return 'image/png';
  if (text.startsWith('RIFF') && text.slice(8, 12) === 'WEBP') return 'image/webp';
  return null;
}

/** The file of a new avatar until it is confirmed. */
export const stagedAvatarOf = (accountId: string) => `${accountId}.avatar`;

export class Avatars {
  constructor(
    private readonly accounts: Accounts,
    private readonly files: Files,
  ) {}

  uploadUrl({ id, accountId }: Session, origin: string): string {
    const name = stagedAvatarOf(accountId);
    return this.files.uploadUrl(origin, { name, maxBytes: MAX_UPLOAD_BYTES, sessionId: id });
  }

  async confirm(accountId: string): Promise<void> {
    const staged = stagedAvatarOf(accountId);
    const size = this.files.sizeOf(staged);
    if (size === null) throw new Refusal(400, 'AVATAR_NOT_UPLOADED', 'The picture was not uploaded.');
    if (size > MAX_AVATAR_BYTES) throw new Refusal(413, 'AVATAR_TOO_LARGE', 'The picture can be at most 2 MB.');
    if (!pictureTypeOf(await this.files.firstBytes(staged, 12)))
      throw new Refusal(400, 'AVATAR_INVALID_IMAGE', 'The file is no picture.');
    // A new name for each picture: devices keep what they have under the old one.
    const avatar = randomUUID();
    await this.files.rename(staged, avatar);
    await this.#replace(accountId, avatar);
  }

  async remove(accountId: string): Promise<void> {
    await this.#replace(accountId, null);
  }

  async #replace(accountId: string, avatar: string | null): Promise<void> {
    const { avatar: before } = this.accounts.get(accountId);
    this.accounts.change(accountId, { avatar });
    if (before) await this.files.remove(before);
  }
}
