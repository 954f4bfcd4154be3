import { device } from '../platform/device';

let prefixes: string[] | null = null;

function collectPrefixes(): string[] {
  const found = new Set<string>();
  const { utils } = device();
  for (const read of [() => utils.getAppGroupPath(), () => utils.fsAttachmentsRoot()]) {
    try {
      const path = read();
      if (typeof path === 'string' && path) found.add(path);
    } catch {
      // Paths below this folder are then left as they are.
    }
  }
  // A longer path may contain a shorter one, so it goes first.
  return [...found].sort((a, b) => b.length - a.length);
}

/** Replaces the app's folders on the device in a stack trace, since their paths can tell something of the user. */
export function scrubPaths(text: string): string {
  prefixes ??= collectPrefixes();
  if (!text) return text;
  return prefixes.reduce((scrubbed, prefix) => scrubbed.replaceAll(prefix, '<doc>'), text);
}
