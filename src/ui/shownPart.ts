/** Length to which a text is cut: more letters than the few lines of a row or a toast can hold. */
const MAX_SHOWN = 400;

/** The start of a text, as much as a few lines can show. Drawing megabytes of shared text would freeze the app. */
export function shownPart(text: string): string {
  if (text.length <= MAX_SHOWN) return text;
  // No half of a surrogate pair at the end.
  return text.slice(0, MAX_SHOWN).replace(/[\ud800-\udbff]$/, '');
}
