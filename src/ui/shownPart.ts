/** Length to which a text is cut: more letters than the few lines of a row or a toast can hold. */
const MAX_SHOWN = 400;

/** The part of a text that a few lines can show. A whole text by somebody else, perhaps megabytes, freezes the app. */
export function shownPart(text: string): string {
  if (text.length <= MAX_SHOWN) return text;
  // No half of a surrogate pair at the end.
  return text.slice(0, MAX_SHOWN).replace(/[\ud800-\udbff]$/, '');
}
