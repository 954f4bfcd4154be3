import { generateKeyBetween, generateNKeysBetween } from 'fractional-indexing';

/** Plain code-unit order, never by locale; a missing key counts as empty text. */
export function compareText(a: string | null | undefined, b: string | null | undefined): number {
  const left = a ?? '';
  const right = b ?? '';
  return left < right ? -1 : left > right ? 1 : 0;
}

/**
 * The characters of a sort key. The key generator reads any other character as "0", so new keys next to such a key
 * would end up in the wrong place.
 */
const SIGNS = /^[\dA-Za-z]+$/;

/** A key between two others; null is an open end. Throws when a key is invalid or the two are equal or out of order. */
export function keyBetween(before: string | null, after: string | null): string {
  for (const key of [before, after]) if (key !== null && !SIGNS.test(key)) throw new Error(`Not a sort key: ${key}`);
  // The key generator only notices a wrong order for keys that start alike. For others it returns a key that is not
  // between them.
  if (before !== null && after !== null && before >= after)
    throw new Error(`Sort keys out of order: ${before}, ${after}`);
  return generateKeyBetween(before, after);
}

/** `count` evenly spread keys in rising order between two others. */
export function keysBetween(before: string | null, after: string | null, count: number): string[] {
  return generateNKeysBetween(before, after, count);
}

/** Whether a value is a sort key after which another key can be made. */
export function isValidSortKey(key: unknown): key is string {
  if (typeof key !== 'string') return false;
  try {
    keyBetween(key, null);
    return true;
  } catch {
    return false;
  }
}
