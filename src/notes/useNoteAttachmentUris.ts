import { useEffect, useMemo, useRef, useState } from 'react';
import type { DownloadUrls } from '../attachments/attachmentsApi';
import type { Dimensions } from '../attachments/mediaFacts';
import {
  type NoteMediaMeta,
  withMetaDimensions,
  withMetaFailed,
  withMetaPending,
  withMetaVideo,
} from '../attachments/noteMediaMeta';
import { onSynced } from '../sync/syncEngine';
import { MediaSearch } from './mediaSearch';
import { collectAttachmentIds, imageAttachmentIdsOf, type NoteDoc } from './noteDoc';
import { resolveNoteAttachment } from './noteFiles';
import { resolveNoteVideo, videoChipIdsOf } from './noteVideos';

/** "file://" addresses by attachment id. An id can be any text, even "toString", so read entries with `uriIn`. */
export type NoteUris = Readonly<Record<string, string>>;

export const uriIn = (uris: NoteUris, id: string): string | null => (Object.hasOwn(uris, id) ? uris[id] : null);
export const withUri = (uris: NoteUris, id: string, uri: string): NoteUris =>
  uriIn(uris, id) === uri ? uris : { ...uris, [id]: uri };

/** After this many attempts a missing file is drawn as failed; until then it is probably still being uploaded. */
const ASKED_IN_GOOD_FAITH = 6;

/** Finds or downloads the open note's attachments, and keeps asking for those that have not been uploaded yet. */
export function useNoteAttachmentUris(noteId: string, doc: NoteDoc | null) {
  const [attachmentUris, setUris] = useState<NoteUris>({});
  const [attachmentMeta, setMeta] = useState<NoteMediaMeta>({});
  const latest = useRef<NoteDoc | null>(doc);
  latest.current = doc;
  const sought = useRef(new Set<string>());
  const search = useRef<MediaSearch | null>(null);
  const ids = useMemo(() => collectAttachmentIds(doc).join(','), [doc]);

  useEffect(() => {
    let isOpen = true;
    const change = (next: (meta: NoteMediaMeta) => NoteMediaMeta) => {
      if (isOpen) setMeta(next);
    };
    const find = async (id: string): Promise<{ uri: string | null; isFinal?: boolean }> => {
      if (videoChipIdsOf(latest.current).includes(id)) {
        const onTicket = (ticket: DownloadUrls) => change((meta) => withMetaVideo(meta, id, ticket));
        const { posterUri, noPoster } = await resolveNoteVideo(noteId, id, onTicket);
        return { uri: posterUri, isFinal: noPoster };
      }
      const onSize = (size: Dimensions) => change((meta) => withMetaDimensions(meta, id, size));
      const isImage = imageAttachmentIdsOf(latest.current).includes(id);
      return { uri: await resolveNoteAttachment(noteId, id, onSize, { isImage }) };
    };
    const own = new MediaSearch(async (id, asked) => {
      if (!collectAttachmentIds(latest.current).includes(id)) {
        sought.current.delete(id);
        return true;
      }
      const { uri, isFinal = false } = await find(id);
      if (uri) {
        if (isOpen) setUris((uris) => withUri(uris, id, uri));
        change((meta) => withMetaPending(meta, [id]));
      } else if (isFinal || asked >= ASKED_IN_GOOD_FAITH) change((meta) => withMetaFailed(meta, id));
      return !!uri || isFinal;
    });
    search.current = own;
    // The service announces new files like any other change, so after a pull the missing ones may be available.
    const stopListening = onSynced(({ mode }) => {
      if (mode !== 'push') own.lookSoon();
    });
    return () => {
      isOpen = false;
      stopListening();
      own.stop();
      sought.current.clear();
    };
  }, [noteId]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: the document counts only by its ids
  useEffect(() => {
    for (const id of new Set(collectAttachmentIds(latest.current))) {
      if (!id || sought.current.has(id)) continue;
      sought.current.add(id);
      void search.current?.look(id);
    }
  }, [ids, noteId]);

  return { attachmentUris, attachmentMeta };
}
