// The code by which another device's sign-in is approved. It is scanned, typed or part of a link, so it is not trusted.

/** Longer texts are refused. A QR code can hold thousands of characters, but a real link is far shorter. */
const LONGEST_LINK = 500;
const SCHEME = 'tolvo://';
const CODE_LENGTH = 8;
const GROUP_LENGTH = 4;

/** The link code that a scanned text carries, or null. */
export function parseTolvoLink(scanned: unknown): string | null {
  const text = typeof scanned === 'string' && scanned.length <= LONGEST_LINK ? scanned.trim() : '';
  if (!text.toLowerCase().startsWith(SCHEME)) return null;
  const [path, query = ''] = text.slice(SCHEME.length).split('?');
  if (path.split('/')[0].toLowerCase() !== 'device-link') return null;
  try {
    const parameters = new Map(
      query
        .split('&')
        .filter(Boolean)
        .map((piece) => piece.split('=', 2).map(decodeURIComponent))
        .map(([name, value = '']) => [name, value]),
    );
    return parameters.get('code')?.trim() || null;
  } catch {
    // A malformed percent escape makes the whole link unreadable.
    return null;
  }
}

/** Whether the code can be a segment of a URL's path. An empty one cannot; "." and ".." would be a path traversal. */
export const isLinkCode = (code: unknown): code is string =>
  typeof code === 'string' && code.length <= LONGEST_LINK && !/^\s*\.{0,2}\s*$/.test(code);

const lettersAndDigits = (text: string) => text.toUpperCase().replace(/[^A-Z0-9]/g, '');

/** Formats typed text as the other device shows its code: "ABCD-EFGH". */
export function formatLinkCode(text: string): string {
  const code = lettersAndDigits(text).slice(0, CODE_LENGTH);
  return code.length <= GROUP_LENGTH ? code : `${code.slice(0, GROUP_LENGTH)}-${code.slice(GROUP_LENGTH)}`;
}

export const isWholeLinkCode = (text: string): boolean => lettersAndDigits(text).length === CODE_LENGTH;

/** The link code after an edit. Letters typed into a complete code are ignored: they would push out its last ones. */
export const editLinkCode = (code: string, typed: string): string =>
  isWholeLinkCode(code) && lettersAndDigits(typed).length > CODE_LENGTH ? code : formatLinkCode(typed);

const BROWSERS = [
  ['Edg/', 'Edge'],
  ['Chrome/', 'Chrome'],
  ['Safari/', 'Safari'],
  ['Firefox/', 'Firefox'],
];

/** Phones come first, as the user agent of an iPhone also contains "Mac OS X", and that of an Android phone "Linux". */
const SYSTEMS = [
  ['iPhone', 'iOS'],
  ['iPad', 'iOS'],
  ['Android', 'Android'],
  ['Mac OS X', 'macOS'],
  ['Windows', 'Windows'],
  ['Linux', 'Linux'],
];

/** Names the requesting device. Its user agent itself is never shown, as a stranger may have written it. */
export function requesterLabel(userAgent: unknown): string {
  if (typeof userAgent !== 'string' || !userAgent) return 'Unknown device';
  const named = (names: string[][]) => names.find(([mark]) => userAgent.includes(mark))?.[1];
  const browser = named(BROWSERS) ?? 'Browser';
  const system = named(SYSTEMS);
  return system ? `${browser} on ${system}` : browser;
}
