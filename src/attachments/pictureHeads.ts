import type { Dimensions } from './mediaFacts';

// What a picture takes of a phone's memory follows its size in pixels, not its bytes: a file of 35 can fill it (a
// decompression bomb). Browsers draw many more kinds than phones send each other, and nobody here can measure those.
// The page imports none of this: the service worker does, and its script must be one file.

/** With its size in pixels. */
export interface Picture extends Dimensions {
  mimeType: string;
}

/** A phone holds four bytes for each pixel of what it draws. Few cameras give this many. */
const DRAWN_PIXELS_MAX = 67_108_864;

export const longerSide = ({ width, height }: Dimensions): number => Math.max(width, height);

export const isDrawable = ({ width, height }: Dimensions): boolean => width * height <= DRAWN_PIXELS_MAX;

/** The size of a photo stands behind its metadata (EXIF). */
export const PICTURE_HEAD_BYTES = 256 * 1024;
/** No picture is shorter, and none of the others needs more to tell its size. */
const LEAST_BYTES = 30;

/** JPEG's "start of frame": C0 to CF, without three that stand for something else. */
const isFrame = (marker: number) => marker >> 4 === 0xc && ![0xc4, 0xc8, 0xcc].includes(marker);
/** A decoder passes over the markers without a length. None stands before the frame in what phones make. */
const hasLength = (marker: number) => marker >= 0xc0 && !(marker >= 0xd0 && marker <= 0xd9);

const textAt = (head: DataView, start: number, end: number) =>
  String.fromCharCode(...Array.from({ length: end - start }, (_, index) => head.getUint8(start + index)));

function jpegSize(head: DataView): Dimensions | null {
  for (let at = 2; at + 9 <= head.byteLength; at += 2 + head.getUint16(at + 2)) {
    const marker = head.getUint8(at + 1);
    if (head.getUint8(at) !== 0xff || !hasLength(marker)) return null;
    if (isFrame(marker)) return { width: head.getUint16(at + 7), height: head.getUint16(at + 5) };
  }
  return null;
}

const pngSize = (head: DataView): Dimensions | null =>
  textAt(head, 12, 16) === 'IHDR' ? { width: head.getUint32(16), height: head.getUint32(20) } : null;

function webpSize(head: DataView): Dimensions | null {
  const bits = head.getUint32(21, true);
  switch (textAt(head, 12, 16)) {
    case 'VP8X':
      return { width: 1 + (head.getUint32(24, true) & 0xff_ffff), height: 1 + (head.getUint32(26, true) >>> 8) };
    case 'VP8L':
      return { width: 1 + (bits & 0x3fff), height: 1 + ((bits >> 14) & 0x3fff) };
    case 'VP8 ':
      return { width: head.getUint16(26, true) & 0x3fff, height: head.getUint16(28, true) & 0x3fff };
    default:
      return null;
  }
}

const TYPES = [
  { mimeType: 'image/jpeg', start: /^\xff\xd8/, sizeOf: jpegSize },
  { mimeType: 'image/png', start: /^\x89PNG/, sizeOf: pngSize },
  { mimeType: 'image/webp', start: /^RIFF....WEBP/s, sizeOf: webpSize },
];

/** By what the file itself says; null for anything but the pictures that phones send each other to look at. */
export function readPicture({ buffer, byteOffset, byteLength }: Uint8Array): Picture | null {
  if (byteLength < LEAST_BYTES) return null;
  const head = new DataView(buffer, byteOffset, byteLength);
  const start = textAt(head, 0, 12);
  const type = TYPES.find((one) => one.start.test(start));
  const size = type?.sizeOf(head);
  return size?.width && size.height ? { mimeType: type!.mimeType, ...size } : null;
}
