// The code by which another device's sign-in is approved here. It comes from a picture, a keyboard or a link, so from anybody.

/** The link that a device shows is far shorter; a picture may hold thousands of characters. */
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
    // A damaged escape says nothing about what was meant.
    return null;
  }
}

/** What may stand in the service's address as one segment of its path; "." and ".." would be a path traversal. */
export const isLinkCode = (code: unknown): code is string =>
  typeof code === 'string' && code.length <= LONGEST_LINK && !/^\s*\.{0,2}\s*$/.test(code);

const lettersAndDigits = (text: string) => text.toUpperCase().replace(/[^A-Z0-9]/g, '');

/** Typed text as the other device shows its code: "ABCD-EFGH". */
export function formatLinkCode(text: string): string {
  const code = lettersAndDigits(text).slice(0, CODE_LENGTH);
  return code.length <= GROUP_LENGTH ? code : `${code.slice(0, GROUP_LENGTH)}-${code.slice(GROUP_LENGTH)}`;
}

export const isWholeLinkCode = (text: string): boolean => lettersAndDigits(text).length === CODE_LENGTH;

/** The code after an edit. A whole one takes no further letter: in its middle that would push out the last. */
export const editLinkCode = (code: string, typed: string): string =>
  isWholeLinkCode(code) && lettersAndDigits(typed).length > CODE_LENGTH ? code : formatLinkCode(typed);

const BROWSERS = [
  ['Edg/', 'Edge'],
  ['Chrome/', 'Chrome'],
  ['Safari/', 'Safari'],
  ['Firefox/', 'Firefox'],
];

/** Phones name the system that theirs descends from as well, so they come first. */
const SYSTEMS = [
  ['iPhone', 'iOS'],
  ['iPad', 'iOS'],
  ['Android', 'Android'],
  ['Mac OS X', 'macOS'],
  ['Windows', 'Windows'],
  ['Linux', 'Linux'],
];

/** Names the device that asks. Its own text is never shown: a stranger may have written it. */
export function requesterLabel(userAgent: unknown): string {
  if (typeof userAgent !== 'string' || !userAgent) return 'Unknown device';
  const named = (names: string[][]) => names.find(([mark]) => userAgent.includes(mark))?.[1];
  const browser = named(BROWSERS) ?? 'Browser';
  const system = named(SYSTEMS);
  return system ? `${browser} on ${system}` : browser;
}
