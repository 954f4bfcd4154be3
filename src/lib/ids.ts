import { v4, v5 } from 'uuid';

/** A new random id: a UUID of version 4 in lower case. */
export function newId(): string {
  return v4();
}

/** The same name always gives the same id within a namespace (a UUID of version 5). */
export function idFromName(name: string, namespace: string): string {
  return v5(name, namespace);
}

const SERVICE_ID = /^[0-9a-f]{8}-[0-9a-f]{4}-[1-5][0-9a-f]{3}-[89ab][0-9a-f]{3}-[0-9a-f]{12}$/i;

/** The form of id that the service accepts: a UUID of version 1 to 5. */
export function isUuidV4(value: unknown): value is string {
  return typeof value === 'string' && SERVICE_ID.test(value);
}

const hex = (length: number) => '[0-9a-fA-F]'.repeat(length);

/** The ids that the service accepts, as a pattern for SQLite's GLOB operator. */
export const SERVICE_ID_GLOB = `${hex(8)}-${hex(4)}-[1-5]${hex(3)}-[89abAB]${hex(3)}-${hex(12)}`;

/** The ids of note attachments are made in this namespace, on every device and on the service alike. */
export const NOTE_ATTACHMENT_ID_NAMESPACE = '6f9a2d1e-58c4-4b7a-9e13-2c70d4b8a5f6';
