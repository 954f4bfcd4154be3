let revision = 0;

/** A revision number, higher at each call. Every text that the app writes into a native text field carries one. */
export function nextRevision(): number {
  return ++revision;
}

const isHighSurrogate = (unit: number) => unit >= 0xd800 && unit <= 0xdbff;
const isLowSurrogate = (unit: number) => unit >= 0xdc00 && unit <= 0xdfff;

/** The smallest replacement that turns one text into the other, without splitting a surrogate pair. */
export function rangeEdit(before: string, after: string): { start: number; end: number; text: string } {
  const shorter = Math.min(before.length, after.length);
  let start = 0;
  while (start < shorter && before[start] === after[start]) start++;
  let suffix = 0;
  while (suffix < shorter - start && before.at(-1 - suffix) === after.at(-1 - suffix)) suffix++;

  if (start > 0 && isHighSurrogate(before.charCodeAt(start - 1))) start--;
  const end = before.length - suffix;
  if (suffix > 0 && isLowSurrogate(before.charCodeAt(end)) && start < end) suffix--;
  return { start, end: before.length - suffix, text: after.slice(start, after.length - suffix) };
}
