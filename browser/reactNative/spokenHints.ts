const ids = new Map<string, string>();

/** The id of a hidden text for `aria-describedby`: controls in a page have no accessibility hints of their own. */
export function spokenHint(text: string | undefined): string | undefined {
  if (!text) return undefined;
  let id = ids.get(text);
  if (!id) {
    id = `hint-${ids.size}`;
    ids.set(text, id);
    const hint = Object.assign(document.createElement('span'), { id, hidden: true, textContent: text });
    document.body.append(hint);
  }
  return id;
}
