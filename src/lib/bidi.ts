/**
 * A name inside a sentence, as a bidi isolate: whatever direction its letters have, or its writer has put into it, the
 * words around keep their order.
 */
export function isolated(name: string): string {
  return name && `\u2068${name}\u2069`;
}
