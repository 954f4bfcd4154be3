// Makes readable names for files that are handed to other apps. The stored files themselves are named by id only.

const MIME_EXTENSIONS: Record<string, string> = {
  'application/pdf': 'pdf',
  'application/zip': 'zip',
  'application/x-zip-compressed': 'zip',
  'application/gzip': 'gz',
  'application/x-tar': 'tar',
  'application/x-7z-compressed': '7z',
  'application/vnd.rar': 'rar',
  'application/json': 'json',
  'application/xml': 'xml',
  'application/rtf': 'rtf',
  'application/epub+zip': 'epub',
  'application/x-pkcs12': 'p12',
  'application/x-x509-ca-cert': 'cer',
  'application/pkix-cert': 'cer',
  'application/x-pem-file': 'pem',
  'application/x-apple-aspen-config': 'mobileconfig',
  'application/vnd.apple.pkpass': 'pkpass',
  'application/vnd.android.package-archive': 'apk',
  'application/msword': 'doc',
  'application/vnd.openxmlformats-officedocument.wordprocessingml.document': 'docx',
  'application/vnd.ms-excel': 'xls',
  'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet': 'xlsx',
  'application/vnd.ms-powerpoint': 'ppt',
  'application/vnd.openxmlformats-officedocument.presentationml.presentation': 'pptx',
  'text/plain': 'txt',
  'text/csv': 'csv',
  'text/html': 'html',
  'text/markdown': 'md',
  'text/calendar': 'ics',
  'text/vcard': 'vcf',
  'image/jpeg': 'jpg',
  'image/png': 'png',
  'image/gif': 'gif',
  'image/webp': 'webp',
  'image/heic': 'heic',
  'image/svg+xml': 'svg',
  'audio/mpeg': 'mp3',
  'audio/mp4': 'm4a',
  'audio/x-m4a': 'm4a',
  'audio/wav': 'wav',
  'video/mp4': 'mp4',
  'video/quicktime': 'mov',
};

const GENERIC_TYPES = new Set([
  '',
  'application/octet-stream',
  'binary/octet-stream',
  'application/macbinary',
  'application/x-macbinary',
]);

const MAX_STEM_BYTES = 200;

type Text = string | null | undefined;

/** The MIME type alone, without parameters such as a character set. */
const typeOf = (mimeType: Text) => (mimeType ?? '').split(';')[0].trim().toLowerCase();

/** Empty for a type that is not listed above. */
export function extensionForMime(mimeType: Text): string {
  const type = typeOf(mimeType);
  return Object.hasOwn(MIME_EXTENSIONS, type) ? MIME_EXTENSIONS[type] : '';
}

/** Whether the type says nothing about the content. */
export function isGenericMime(mimeType: Text): boolean {
  return GENERIC_TYPES.has(typeOf(mimeType));
}

/** The extension as spelled in the name. A name whose only dot comes first, such as ".profile", has none. */
const writtenExtension = (name: string) => /.\.([\w-]{1,20})$/s.exec(name)?.[1] ?? '';

export function extensionOf(name: Text): string {
  return writtenExtension(name ?? '').toLowerCase();
}

/** Removes folders and control characters. Empty for "." and "..", which stand for folders. */
function cleanName(name: Text): string {
  const last = (name ?? '').split(/[/\\]/).at(-1) ?? '';
  const text = [...last]
    .filter((character) => character >= ' ' && character !== '\u007f')
    .join('')
    .trim();
  return text === '.' || text === '..' ? '' : text;
}

function bytesOf(character: string): number {
  const code = character.codePointAt(0) ?? 0;
  return code < 0x80 ? 1 : code < 0x800 ? 2 : code < 0x10000 ? 3 : 4;
}

/** File systems limit the bytes of a name, not its characters. */
function cutToBytes(text: string, limit: number): string {
  let bytes = 0;
  let kept = '';
  for (const character of text) {
    bytes += bytesOf(character);
    if (bytes > limit) break;
    kept += character;
  }
  return kept;
}

export function openFileName({ name, mimeType, id }: { name?: Text; mimeType?: Text; id?: Text }): string {
  const cleaned = cleanName(name);
  const own = writtenExtension(cleaned);
  const implied = extensionForMime(mimeType);
  const isVague = !own || (own.toLowerCase() === 'bin' && implied);
  const extension = isVague ? implied : own;
  const stem = cutToBytes(own ? cleaned.slice(0, -own.length - 1) : cleaned, MAX_STEM_BYTES);
  const base = stem || cleanName(id) || 'file';
  return extension ? `${base}.${extension}` : base;
}
