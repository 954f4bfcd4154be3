const INDENT = 2;
/** The levels of the export that are split up: the export itself and its lists. A record in a list stays one piece. */
const DIVIDED_LEVELS = 2;

/** Yields the text of `JSON.stringify(value, null, 2)` in pieces, as the whole might not fit into memory. */
export function* jsonPieces(value: unknown, level = 0): Generator<string> {
  const margin = `\n${' '.repeat(INDENT * level)}`;
  const isList = Array.isArray(value);
  const members = Object.entries(value ?? {}).filter(([, member]) => isList || member !== undefined);
  if (level === DIVIDED_LEVELS || typeof value !== 'object' || !members.length) {
    // Line breaks inside strings are escaped, so every one found here begins a new line, which needs the margin.
    yield JSON.stringify(value ?? null, null, INDENT).replaceAll('\n', margin);
    return;
  }
  let opening = isList ? '[' : '{';
  for (const [name, member] of members) {
    yield `${opening}${margin}${' '.repeat(INDENT)}${isList ? '' : `${JSON.stringify(name)}: `}`;
    yield* jsonPieces(member, level + 1);
    opening = ',';
  }
  yield `${margin}${isList ? ']' : '}'}`;
}
