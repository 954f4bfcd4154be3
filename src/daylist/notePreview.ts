const LINE_BREAK = /<br\s*\/?>/gi;
const BLOCK_END = /<\/(?:p|div|li|h[1-6]|blockquote|pre)>/gi;
/** A file with its name. It ends like a link, which is part of a line. */
const FILE = /<a class="note-file-chip"[^<>]*>[^<]*/g;

/** Runs in linear time: a body of nothing but "<" must not block the page. */
function withoutTags(html: string): string {
  const parts = html.split('>');
  const rest = parts.pop();
  const texts = parts.map((part) => (part.includes('<') ? part.slice(0, part.indexOf('<')) : `${part}>`));
  return texts.join('') + rest;
}

/** One line that stands for a note: its title, else the first words of its body. Null when it has neither. */
export function notePreviewText(title: string | null | undefined, body: string | null | undefined): string | null {
  const text = title?.trim();
  if (text) return text;
  const plain = withoutTags((body ?? '').replace(LINE_BREAK, ' ').replace(BLOCK_END, ' ').replace(FILE, '$& '))
    .replaceAll('&nbsp;', ' ')
    .replaceAll('&lt;', '<')
    .replaceAll('&gt;', '>')
    // Decoded last: otherwise "&amp;lt;", which stands for the text "&lt;", would end up as "<".
    .replaceAll('&amp;', '&')
    .replace(/\s+/g, ' ')
    .trim();
  return plain || null;
}
