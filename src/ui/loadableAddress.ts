import { device } from '../platform/device';

const FILE_SCHEME = 'file://';

/** An address that a picture or video can load. App files come as a plain path or a "file://" address. */
export function loadableAddress(uri: string, options?: { small?: boolean }): string {
  const path = uri.startsWith(FILE_SCHEME) ? uri.slice(FILE_SCHEME.length) : uri;
  if (!path.startsWith('/')) return uri;
  return device().fileAddress?.(path, options) ?? FILE_SCHEME + path;
}
