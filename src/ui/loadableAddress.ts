import { device } from '../platform/device';

const FILE_SCHEME = 'file://';

/** Turns `uri`, for an app file a plain path or a "file://" address, into one that a picture or video can load. */
export function loadableAddress(uri: string, options?: { small?: boolean }): string {
  const path = uri.startsWith(FILE_SCHEME) ? uri.slice(FILE_SCHEME.length) : uri;
  if (!path.startsWith('/')) return uri;
  return device().fileAddress?.(path, options) ?? FILE_SCHEME + path;
}
