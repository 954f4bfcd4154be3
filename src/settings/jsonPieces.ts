const INDENT = 2;
/** Records lie in a list of the export; each of them is a piece. */
const DIVIDED_LEVELS = 2;

/** The same text as `JSON.stringify(value, null, 2)` gives, in pieces: as one it could take more memory than there is. */
export function* jsonPieces(value: unknown, level = 0): Generator<string> {
  const margin = `\n${' '.repeat(INDENT * level)}`;
  const isList = Array.isArray(value);
  const members = Object.entries(value ?? {}).filter(([, member]) => isList || member !== undefined);
  if (level === DIVIDED_LEVELS || typeof value !== 'object' || !members.length) {
    // Line breaks inside texts are escaped, so each of these begins a line.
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
