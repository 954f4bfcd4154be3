/**
 * An object for keys that come from outside, such as ids or days. It has no prototype, so that even a key like
 * "constructor" only finds what was stored under it. A copy made by spreading has a prototype again.
 */
export function keyed<Value>(entries: Iterable<readonly [string, Value]> = []): Record<string, Value> {
  const table: Record<string, Value> = Object.create(null);
  for (const [key, value] of entries) table[key] = value;
  return table;
}

/**
 * Whether an id is also the name of a property that all plain objects inherit, such as "constructor". Looking up such
 * an id in a plain object would find that property.
 */
export const isReservedKey = (id: string) => id in Object.prototype;

export const isRecord = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null && !Array.isArray(value);
