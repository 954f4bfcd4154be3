const TODAY_LINK = 'tolvo://today';

function decoded(text: string): string | null {
  try {
    return decodeURIComponent(text) || null;
  } catch {
    // A broken escape names no list.
    return null;
  }
}

/** The list that a link to today asks for; null when the link is another one. */
export function parseTodayLink(url: unknown): { listId: string | null } | null {
  if (typeof url !== 'string') return null;
  const queryAt = url.indexOf('?');
  if ((queryAt < 0 ? url : url.slice(0, queryAt)) !== TODAY_LINK) return null;
  if (queryAt < 0) return { listId: null };
  const list = url
    .slice(queryAt + 1)
    .split('&')
    .find((piece) => piece.startsWith('list='));
  return { listId: list ? decoded(list.slice('list='.length)) : null };
}
