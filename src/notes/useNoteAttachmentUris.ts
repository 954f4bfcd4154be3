import { useEffect, useMemo, useRef, useState } from 'react';
import {
  imageAttachmentIdsOf,
  type NoteMediaMeta,
  withMetaDimensions,
  withMetaFailed,
  withMetaPending,
  withMetaVideo,
} from '../attachments/noteMediaMeta';
import { collectAttachmentIds, type NoteDoc } from './noteDoc';
import { resolveNoteAttachment } from './noteFiles';
import { resolveNoteVideo, videoChipIdsOf } from './noteVideos';

/** "file://" texts by attachment id, which can be any text. */
export type NoteUris = Readonly<Record<string, string>>;

export const uriIn = (uris: NoteUris, id: string): string | null => (Object.hasOwn(uris, id) ? uris[id] : null);
export const withUri = (uris: NoteUris, id: string, uri: string): NoteUris =>
  uriIn(uris, id) === uri ? uris : { ...uris, [id]: uri };

/** Finds a file on this device for every attachment of the open note. */
export function useNoteAttachmentUris(noteId: string, doc: NoteDoc | null) {
  const [attachmentUris, setUris] = useState<NoteUris>({});
  const [attachmentMeta, setMeta] = useState<NoteMediaMeta>({});
  const asked = useRef(new Set<string>());
  const latest = useRef<NoteDoc | null>(doc);
  latest.current = doc;
  const ids = useMemo(() => collectAttachmentIds(doc).join(','), [doc]);

  const isOpen = useRef(true);
  useEffect(() => {
    isOpen.current = true;
    return () => {
      isOpen.current = false;
    };
  }, []);

  // biome-ignore lint/correctness/useExhaustiveDependencies: the document counts only by its ids
  useEffect(() => {
    const { current: all } = asked;
    const added = [...new Set(collectAttachmentIds(latest.current))].filter((id) => id && !all.has(id));
    if (!added.length) return;
    for (const id of added) all.add(id);
    setMeta((meta) => withMetaPending(meta, added));
    const images = new Set(imageAttachmentIdsOf(latest.current as never));
    const videos = new Set(videoChipIdsOf(latest.current));

    const found = (id: string, uri: string | null, isFinal = false) => {
      if (!isOpen.current) return;
      if (uri) {
        setUris((uris) => withUri(uris, id, uri));
        return;
      }
      // Asked for again once the note holds other attachments.
      if (!isFinal) all.delete(id);
      setMeta((meta) => withMetaFailed(meta, id));
    };
    const change = (next: (meta: NoteMediaMeta) => NoteMediaMeta) => {
      if (isOpen.current) setMeta(next);
    };
    for (const id of added) {
      if (videos.has(id)) {
        void resolveNoteVideo(noteId, id, (ticket) => change((meta) => withMetaVideo(meta, id, ticket))).then(
          ({ posterUri, noPoster }) => found(id, posterUri, noPoster),
        );
      } else {
        const onSize = (size: { width: number; height: number }) =>
          change((meta) => withMetaDimensions(meta, id, size));
        void resolveNoteAttachment(noteId, id, onSize, { isImage: images.has(id) }).then((uri) => found(id, uri));
      }
    }
  }, [ids, noteId]);

  return { attachmentUris, attachmentMeta };
}
