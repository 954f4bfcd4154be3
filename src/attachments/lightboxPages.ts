import { FILE, isFile, isVideo, PHOTO, VIDEO } from '../db/attachmentKinds';
import type { MediaPage } from '../seams/mediaViewer';
import { resolveRemoteOriginalUrl, resolveRemoteThumbUrl, resolveRemoteVideoUrl } from './attachmentFetcher';
import { resolveAttachmentUris } from './attachmentFiles';
import type { AttachmentRecord } from './attachmentsSlice';
import { durationMsOf } from './mediaFacts';

interface FilePage {
  id: string;
  kind: typeof FILE;
  thumbUri: null;
  width?: number;
  height?: number;
}

/** One page of the lightbox. The lightbox does not use `attachment`: it is for the host, which gets the page back. */
export type LightboxPage = (MediaPage | FilePage) & { attachment?: AttachmentRecord };

/** Without a `taskId` the attachment belongs to a draft, and nothing of it can be fetched from the service. */
export function lightboxPageOf(attachment: AttachmentRecord, taskId: string | null): LightboxPage {
  const { id, remoteUrl, hasRemoteThumbnail } = attachment;
  const { photo, thumb } = resolveAttachmentUris(attachment);
  const page = { id, width: attachment.width ?? undefined, height: attachment.height ?? undefined, attachment };
  if (isFile(attachment)) return { ...page, kind: FILE, thumbUri: null };

  const isRemote = !photo && !!remoteUrl && !!taskId;
  if (!isVideo(attachment)) {
    const loadPhotoUri = isRemote ? () => resolveRemoteOriginalUrl(taskId, id, remoteUrl) : null;
    return { ...page, kind: PHOTO, thumbUri: thumb, photoUri: photo, loadPhotoUri };
  }
  const hasRemotePoster = !thumb && !!remoteUrl && !!hasRemoteThumbnail && !!taskId;
  return {
    ...page,
    kind: VIDEO,
    thumbUri: thumb,
    durationMs: durationMsOf(attachment),
    loadPosterUri: hasRemotePoster ? () => resolveRemoteThumbUrl(taskId, id, remoteUrl) : null,
    sourceUri: photo,
    loadSourceUri: isRemote ? (options) => resolveRemoteVideoUrl(taskId, id, remoteUrl, options) : null,
  };
}
