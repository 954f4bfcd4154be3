import type { Dimensions } from './mediaFacts';

// A picture takes memory for its pixels, not for its bytes: a file of 35 bytes can fill a phone's memory (a
// decompression bomb). So only formats are drawn whose size can be read here, though browsers know many more. The app
// itself must not import this module: the build would then move it out of the service worker's script, which must be a
// single file.

/** A picture's type, and its size in pixels. */
export interface Picture extends Dimensions {
  mimeType: string;
}

/** Pictures with more pixels are not drawn, as each pixel takes four bytes of memory. Few cameras take larger ones. */
const DRAWN_PIXELS_MAX = 67_108_864;

export const longerSide = ({ width, height }: Dimensions): number => Math.max(width, height);

export const isDrawable = ({ width, height }: Dimensions): boolean => width * height <= DRAWN_PIXELS_MAX;

/** How many bytes of a file to read to find the picture's size. In photos the size comes after the metadata (EXIF). */
export const PICTURE_HEAD_BYTES = 256 * 1024;
/** A shorter file is no picture. PNG and WebP files state the picture's size within these bytes. */
const LEAST_BYTES = 30;

/** Whether a JPEG marker is a "start of frame", which states the size: C0 to CF, except three with other meanings. */
const isFrame = (marker: number) => marker >> 4 === 0xc && ![0xc4, 0xc8, 0xcc].includes(marker);
/**
 * Whether a length follows the JPEG marker. The search for the frame needs it to jump to the next marker, and gives up
 * at a marker without a length. Phones write no such marker before the frame.
 */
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

/** Reads type and size from the beginning of a file. Null for anything but JPEG, PNG and WebP. */
export function readPicture({ buffer, byteOffset, byteLength }: Uint8Array): Picture | null {
  if (byteLength < LEAST_BYTES) return null;
  const head = new DataView(buffer, byteOffset, byteLength);
  const start = textAt(head, 0, 12);
  const type = TYPES.find((one) => one.start.test(start));
  const size = type?.sizeOf(head);
  return size?.width && size.height ? { mimeType: type!.mimeType, ...size } : null;
}
