const OPENABLE = /^(https?:|mailto:|tel:)/i;

/** Pasted links lead to pages, mail and telephone numbers, and nowhere else. */
export function openableAddress(href: string | null): string | null {
  const address = href?.trim() ?? '';
  return OPENABLE.test(address) ? address : null;
}
