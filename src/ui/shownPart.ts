/** More than the few lines of a row or a toast can hold. */
const MAX_SHOWN = 400;

/** As much of a text as a few lines show. What others write can be megabytes long, and laying it out stops the page. */
export function shownPart(text: string): string {
  if (text.length <= MAX_SHOWN) return text;
  // No half of a surrogate pair at the end.
  return text.slice(0, MAX_SHOWN).replace(/[\ud800-\udbff]$/, '');
}
