import { setAttachmentOriginThumb } from '../db/attachmentRows';
import { device } from '../platform/device';
import type { LoadedPicture } from '../platform/pictures';
import { fileUri, originThumbPath, pendingPath, photoPath, pictureName, thumbPath } from './attachmentFiles';

// A picked or taken picture becomes three files: the photo, a square thumbnail, and one with the photo's proportions.

const PHOTO_EDGE = 2048;
const THUMB_EDGE = 256;
const PHOTO_QUALITY = 75;
const THUMB_QUALITY = 70;

/** The values that go into an attachment's row once its files exist. */
export interface ReadyMeta {
  fileName: string;
  thumbName: string;
  originThumbName: string;
  mimeType: string;
  width: number;
  height: number;
  fileSize: number | null;
}

export function fitLongestEdge(w: number, h: number, edge: number) {
  const longest = Math.max(w, h);
  if (longest <= edge) return { width: w, height: h, changed: false };
  // At least 1 pixel, since the shorter side of a very thin picture would be rounded to 0.
  const scaled = (side: number) => Math.max(1, Math.round((side * edge) / longest));
  return { width: scaled(w), height: scaled(h), changed: true };
}

/** Passes the picture to `work` and releases its memory afterwards, even if `work` fails. */
export async function using<T>(
  loading: Promise<LoadedPicture>,
  work: (picture: LoadedPicture) => Promise<T>,
): Promise<T> {
  const picture = await loading;
  try {
    return await work(picture);
  } finally {
    picture.release();
  }
}

/** Makes a square thumbnail of the picture's middle. Without `enlarge`, a smaller picture is not scaled up. */
export async function makeSquareThumb(picture: LoadedPicture, id: string, { enlarge = true } = {}): Promise<string> {
  const { width, height } = picture;
  const side = Math.min(width, height);
  const left = Math.round((width - side) / 2);
  const top = Math.round((height - side) / 2);
  const edge = enlarge ? THUMB_EDGE : Math.min(side, THUMB_EDGE);
  const name = pictureName(id);
  await using(picture.crop({ left, top, right: left + side, bottom: top + side }), (square) =>
    using(square.resize(edge, edge), (thumb) => thumb.save(fileUri(thumbPath(name)), THUMB_QUALITY)),
  );
  return name;
}

async function makeOriginThumb(picture: LoadedPicture, id: string): Promise<string> {
  const { width, height, changed } = fitLongestEdge(picture.width, picture.height, THUMB_EDGE);
  const name = pictureName(id);
  const save = (thumb: LoadedPicture) => thumb.save(fileUri(originThumbPath(name)), THUMB_QUALITY);
  if (changed) await using(picture.resize(width, height), save);
  else await save(picture);
  return name;
}

const loadWorkingPicture = (path: string): Promise<LoadedPicture> =>
  using(device().pictures.load(path), (source) => {
    const { width, height } = fitLongestEdge(source.width, source.height, PHOTO_EDGE);
    return source.resize(width, height);
  });

/** Makes the photo and its two thumbnails from the pending original, which may be a picture of any format. */
export function compressFromPending(id: string): Promise<ReadyMeta> {
  return using(loadWorkingPicture(pendingPath(pictureName(id))), async (working) => {
    const fileName = pictureName(id);
    await working.save(fileUri(photoPath(fileName)), PHOTO_QUALITY);
    const thumbName = await makeSquareThumb(working, id);
    const originThumbName = await makeOriginThumb(working, id);
    const fileSize = await device().utils.fsFileSize(photoPath(fileName));
    return {
      fileName,
      thumbName,
      originThumbName,
      mimeType: 'image/jpeg',
      width: working.width,
      height: working.height,
      fileSize,
    };
  });
}

/** Makes the missing thumbnail of a photo that an older app version stored. Null when the photo's file is gone. */
export async function regenerateOriginThumb(id: string): Promise<string | null> {
  const path = photoPath(pictureName(id));
  if (!(await device().utils.fsExists(path))) return null;
  const name = await using(device().pictures.load(path), (photo) => makeOriginThumb(photo, id));
  await setAttachmentOriginThumb(id, name);
  return name;
}
