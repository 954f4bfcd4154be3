/**
 * Wraps a name in a bidi isolate, so that the words around it keep their order, whatever direction its letters or its
 * control characters have.
 */
export function isolated(name: string): string {
  return name && `\u2068${name}\u2069`;
}
