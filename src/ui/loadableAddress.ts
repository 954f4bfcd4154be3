import { device } from '../platform/device';

const FILE_SCHEME = 'file://';

/** What a picture or a video can load: for an app file, given as a plain path or a "file://" text, the device's address. */
export function loadableAddress(uri: string, options?: { small?: boolean }): string {
  const path = uri.startsWith(FILE_SCHEME) ? uri.slice(FILE_SCHEME.length) : uri;
  if (!path.startsWith('/')) return uri;
  return device().fileAddress?.(path, options) ?? FILE_SCHEME + path;
}
