import { fileUri, getAttachmentsRoot, joinPath } from '../attachments/attachmentFiles';
import { using } from '../attachments/photoFiles';
import { pickPhotoFile } from '../attachments/pickedFiles';
import { device } from '../platform/device';
import type { PictureEdges } from '../platform/pictures';
import { requestAvatarUploadUrl } from '../sync/accountApi';

const AVATAR_EDGE = 512;
/** 2 MiB. */
const AVATAR_MAX_BYTES = 2_097_152;
const JPEG_QUALITY = 85;

export interface PreparedAvatar {
  path: string;
  sizeBytes: number;
  mimeType: 'image/jpeg';
}

/** Always the same file, so that each new picture overwrites the last. */
const stagingPath = () => joinPath(getAttachmentsRoot(), 'avatar-staging.jpg');

/** The size to scale a photo to, and the edges of the square to cut from its middle. A small photo is not enlarged. */
export function avatarCut(photo: { width: number; height: number }): { width: number; height: number } & PictureEdges {
  const scale = Math.min(1, AVATAR_EDGE / Math.min(photo.width, photo.height));
  const width = Math.round(photo.width * scale);
  const height = Math.round(photo.height * scale);
  const side = Math.min(width, height);
  const left = Math.round((width - side) / 2);
  const top = Math.round((height - side) / 2);
  return { width, height, left, top, right: left + side, bottom: top + side };
}

async function prepareAvatarFromPath(filePath: string): Promise<PreparedAvatar> {
  const path = stagingPath();
  let cut: PictureEdges | undefined;
  // `using` releases the full-size photo as soon as the small copy exists.
  const scaled = using(device().pictures.load(filePath), (photo) => {
    const { width, height, ...edges } = avatarCut(photo);
    cut = edges;
    return photo.resize(width, height);
  });
  const square = using(scaled, (picture) => picture.crop(cut!));
  await using(square, (picture) => picture.save(fileUri(path), JPEG_QUALITY));

  const size = (await device().utils.fsFileSize(path)) ?? 0;
  if (size <= 0) throw new Error('AVATAR_ENCODE_FAILED');
  if (size > AVATAR_MAX_BYTES)
    throw Object.assign(new Error('AVATAR_TOO_LARGE'), { code: 'AVATAR_TOO_LARGE', size, limit: AVATAR_MAX_BYTES });
  return { path, sizeBytes: size, mimeType: 'image/jpeg' };
}

/** Null when the user picks nothing. */
export async function pickAndPrepareAvatar(): Promise<PreparedAvatar | null> {
  const picked = await pickPhotoFile();
  if (!picked) return null;
  const { path } = picked;
  try {
    return await prepareAvatarFromPath(path);
  } finally {
    // Deletes the app's copy of the photo. If this fails, the copy is deleted when the user first picks a file after
    // the next start of the app.
    void device()
      .utils.fsDeleteFile(path)
      .catch(() => {});
  }
}

/** Uploads to a presigned URL of the file storage, which must not get the user's token. */
export async function uploadPreparedAvatar({ path, sizeBytes, mimeType }: PreparedAvatar): Promise<void> {
  const { uploadUrl } = await requestAvatarUploadUrl(mimeType, sizeBytes);
  const status = await device().putFile({ url: uploadUrl, fileUri: fileUri(path), contentType: mimeType });
  if (status < 200 || status > 299)
    throw Object.assign(new Error(`Avatar upload failed (${status})`), { code: 'AVATAR_PUT_FAILED', status });
}

export async function cleanupAvatarStaging(): Promise<void> {
  // If this fails, the next picture overwrites the file.
  await device()
    .utils.fsDeleteFile(stagingPath())
    .catch(() => {});
}
