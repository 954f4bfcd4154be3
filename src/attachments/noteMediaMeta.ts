import { idFromName, NOTE_ATTACHMENT_ID_NAMESPACE, newId } from '../lib/ids';
import { type Dimensions, durationMsOf, imageDimensionsOf, videoLengthLabel } from './mediaFacts';
import { noteOwnAttachment } from './ownRun';

export interface NoteMediaEntry extends Partial<Dimensions> {
  durationMs?: number;
  /** The duration for display, such as "1:05". */
  length?: string | null;
  /** True when the picture or poster could not be loaded. */
  failed?: boolean;
}

/**
 * What the note editor knows about each attachment, by note attachment id. The ids come from shared notes and can be
 * any text. The functions here never modify a map: they return a new one, or the same one when nothing differs.
 */
export type NoteMediaMeta = Readonly<Record<string, NoteMediaEntry>>;

const entryOf = (meta: NoteMediaMeta, id: string): NoteMediaEntry | undefined =>
  Object.hasOwn(meta, id) ? meta[id] : undefined;

/** A computed key treats "__proto__" like any other name. An assignment would set the prototype. */
const withEntry = (meta: NoteMediaMeta, id: string, entry: NoteMediaEntry): NoteMediaMeta => ({ ...meta, [id]: entry });

/** Merges what is known about each attachment. Where both know the same field, `extra` wins. */
export function mergeNoteMeta(base: NoteMediaMeta, extra: NoteMediaMeta): NoteMediaMeta {
  return Object.keys(extra).reduce(
    (merged, id) => withEntry(merged, id, { ...entryOf(merged, id), ...extra[id] }),
    base,
  );
}

export function withMetaDimensions(meta: NoteMediaMeta, id: string, { width, height }: Dimensions): NoteMediaMeta {
  const entry = entryOf(meta, id);
  if (entry?.width === width && entry.height === height) return meta;
  return withEntry(meta, id, { ...entry, width, height });
}

export function withMetaFailed(meta: NoteMediaMeta, id: string): NoteMediaMeta {
  const entry = entryOf(meta, id);
  return entry?.failed ? meta : withEntry(meta, id, { ...entry, failed: true });
}

/** Removes the mark "failed" from attachments that are being loaded again or have been loaded. */
export function withMetaPending(meta: NoteMediaMeta, ids: readonly string[]): NoteMediaMeta {
  return ids.reduce((changed, id) => {
    const entry = entryOf(changed, id);
    if (!entry?.failed) return changed;
    const { failed: _, ...rest } = entry;
    return withEntry(changed, id, rest);
  }, meta);
}

/** Adds a video's size and length from `info`, and ignores impossible values. */
export function withMetaVideo(meta: NoteMediaMeta, id: string, info: unknown): NoteMediaMeta {
  const before = entryOf(meta, id);
  const durationMs = durationMsOf(info);
  const entry: NoteMediaEntry = {
    ...before,
    ...imageDimensionsOf(info),
    ...(durationMs && { durationMs, length: videoLengthLabel(durationMs) }),
  };
  const isSame = (['width', 'height', 'durationMs', 'length'] as const).every((key) => entry[key] === before?.[key]);
  return isSame ? meta : withEntry(meta, id, entry);
}

/** The id that belongs to a seed: the same on every device and on the service. Upper and lower case are equal. */
export function deriveNoteAttachmentId(seed: string): string {
  return idFromName(seed.toLowerCase(), NOTE_ATTACHMENT_ID_NAMESPACE);
}

export interface MintedNoteId {
  attachmentId: string;
  attachmentIdSeed: string;
}

/** The seed is sent with the upload. It proves that this device made the id, as only its maker knows the seed. */
export function mintNoteAttachmentId(attachmentIdSeed = newId()): MintedNoteId {
  const attachmentId = deriveNoteAttachmentId(attachmentIdSeed);
  noteOwnAttachment(attachmentId);
  return { attachmentId, attachmentIdSeed };
}
