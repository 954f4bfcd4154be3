import type { Dimensions } from '../src/attachments/mediaFacts';

/** With its size in pixels: what it takes of a phone's memory follows these, not its bytes. */
export interface Picture extends Dimensions {
  mimeType: string;
}

export const longerSide = ({ width, height }: Dimensions): number => Math.max(width, height);

/** The size of a photo stands behind what a camera notes about it. */
export const PICTURE_HEAD_BYTES = 256 * 1024;
/** No picture is shorter, and none of the others needs more to tell its size. */
const LEAST_BYTES = 30;

/** The one that begins the picture itself: C0 to CF, without three that stand for something else. */
const isFrame = (marker: number) => marker >> 4 === 0xc && ![0xc4, 0xc8, 0xcc].includes(marker);
/** A decoder passes over the marks without a length. None stands before the frame in what phones make. */
const hasLength = (marker: number) => marker >= 0xc0 && !(marker >= 0xd0 && marker <= 0xd9);

function jpegSize(head: Buffer): Dimensions | null {
  for (let at = 2; at + 9 <= head.length; at += 2 + head.readUInt16BE(at + 2)) {
    const marker = head[at + 1];
    if (head[at] !== 0xff || !hasLength(marker)) return null;
    if (isFrame(marker)) return { width: head.readUInt16BE(at + 7), height: head.readUInt16BE(at + 5) };
  }
  return null;
}

const pngSize = (head: Buffer): Dimensions | null =>
  head.toString('latin1', 12, 16) === 'IHDR' ? { width: head.readUInt32BE(16), height: head.readUInt32BE(20) } : null;

function webpSize(head: Buffer): Dimensions | null {
  const bits = head.readUInt32LE(21);
  switch (head.toString('latin1', 12, 16)) {
    case 'VP8X':
      return { width: 1 + head.readUIntLE(24, 3), height: 1 + head.readUIntLE(27, 3) };
    case 'VP8L':
      return { width: 1 + (bits & 0x3fff), height: 1 + ((bits >> 14) & 0x3fff) };
    case 'VP8 ':
      return { width: head.readUInt16LE(26) & 0x3fff, height: head.readUInt16LE(28) & 0x3fff };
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
export function readPicture(head: Buffer): Picture | null {
  const start = head.toString('latin1', 0, 12);
  const type = head.length < LEAST_BYTES ? undefined : TYPES.find((one) => one.start.test(start));
  const size = type?.sizeOf(head);
  return size?.width && size.height ? { mimeType: type!.mimeType, ...size } : null;
}
