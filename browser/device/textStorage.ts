/** The methods of local storage that this folder uses. Tests pass an object that keeps everything in memory. */
export type TextStorage = Pick<Storage, 'length' | 'key' | 'getItem' | 'setItem' | 'removeItem'>;

export function keysBelow(storage: TextStorage, prefix: string): string[] {
  return Array.from({ length: storage.length }, (_, index) => storage.key(index)!).filter((key) =>
    key.startsWith(prefix),
  );
}

/** The stored JSON value, or null when there is none or it cannot be read. */
export function readJson<Value>(storage: TextStorage, key: string): Value | null {
  try {
    return JSON.parse(storage.getItem(key) ?? 'null');
  } catch {
    console.warn(`[device] unreadable ${key}`);
    return null;
  }
}
