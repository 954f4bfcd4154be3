/**
 * A table by ids or days that come from elsewhere. It has no prototype, so that even a key like "constructor" finds only
 * what was put there. Copies by spreading lose that.
 */
export function keyed<Value>(entries: Iterable<readonly [string, Value]> = []): Record<string, Value> {
  const table: Record<string, Value> = Object.create(null);
  for (const [key, value] of entries) table[key] = value;
  return table;
}

/** Whether plain objects, such as those that the UI thread reads, would take an id for something of their own. */
export const isReservedKey = (id: string) => id in Object.prototype;

export const isRecord = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null && !Array.isArray(value);
