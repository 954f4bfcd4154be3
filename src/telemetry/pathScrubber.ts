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
      // If this folder's path cannot be read, it is not replaced in stack traces.
    }
  }
  // One folder can lie within the other, so the longer path is replaced first.
  return [...found].sort((a, b) => b.length - a.length);
}

/** Replaces the paths of the app's folders in a stack trace, since they can reveal something about the user. */
export function scrubPaths(text: string): string {
  prefixes ??= collectPrefixes();
  if (!text) return text;
  return prefixes.reduce((scrubbed, prefix) => scrubbed.replaceAll(prefix, '<doc>'), text);
}
