const TODAY_LINK = 'tolvo://today';

function decoded(text: string): string | null {
  try {
    return decodeURIComponent(text) || null;
  } catch {
    // A list id with a broken URL escape is ignored.
    return null;
  }
}

/** Reads a link to today, which can name a list. Null for any other link. */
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
