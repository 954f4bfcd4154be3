import { FILE, isFile, isVideo, PHOTO, VIDEO } from '../db/attachmentKinds';
import { resolveRemoteOriginalUrl, resolveRemoteThumbUrl, resolveRemoteVideoUrl } from './attachmentFetcher';
import { resolveAttachmentUris } from './attachmentFiles';
import type { AttachmentRecord } from './attachmentsSlice';
import { durationMsOf } from './mediaFacts';

interface PageOf<Kind> {
  id: string;
  kind: Kind;
  thumbUri: string | null;
  /** Size of the photo or video, if known. */
  width?: number;
  height?: number;
}
interface PhotoPage extends PageOf<typeof PHOTO> {
  photoUri: string | null;
  loadPhotoUri: (() => Promise<string | null>) | null;
}
export interface VideoPage extends PageOf<typeof VIDEO> {
  loadPosterUri: (() => Promise<string | null>) | null;
  sourceUri: string | null;
  /** Finds the URL from which the video plays. `fresh` asks for a new URL, for when the last one did not play. */
  loadSourceUri: ((options: { fresh: boolean }) => Promise<string | null>) | null;
  durationMs: number | null;
}
export type MediaPage = PhotoPage | VideoPage;

/** One page of the lightbox. The lightbox does not use `attachment`: it is for the host, which gets the page back. */
export type LightboxPage = (MediaPage | PageOf<typeof FILE>) & { attachment?: AttachmentRecord };

/** Without a `taskId` the attachment belongs to a draft, and nothing of it can be fetched from the service. */
export function lightboxPageOf(attachment: AttachmentRecord, taskId: string | null): LightboxPage {
  const { id, fileName, remoteUrl, hasRemoteThumbnail } = attachment;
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
    // While the video is being prepared, `photo` is only its preview picture.
    sourceUri: fileName ? photo : null,
    loadSourceUri: isRemote ? (options) => resolveRemoteVideoUrl(taskId, id, remoteUrl, options) : null,
  };
}
