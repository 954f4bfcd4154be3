import decodeQR from 'qr/decode.js';

/** Larger pictures are scaled down to this many pixels along the longer side, which is faster. */
const LOOK_EDGE = 1280;

function codeIn(picture: ImageBitmap): string | null {
  const scale = Math.min(1, LOOK_EDGE / Math.max(picture.width, picture.height));
  const width = Math.round(picture.width * scale);
  const height = Math.round(picture.height * scale);
  const context = new OffscreenCanvas(width, height).getContext('2d', { willReadFrequently: true })!;
  context.drawImage(picture, 0, 0, width, height);
  picture.close();
  try {
    return decodeQR(context.getImageData(0, 0, width, height));
  } catch {
    // The picture shows no QR code.
    return null;
  }
}

/** Answers each picture with the text of its QR code. There is no picture while the camera still opens. */
self.onmessage = ({ data: picture }: MessageEvent<ImageBitmap | null>) => postMessage(picture && codeIn(picture));
