/** How the rows of a day's list can be ordered. */
export const LIST_SORT_MODES = [
  'created',
  'updated',
  'alphabetical',
  'reminder',
  'carriedMost',
  'carriedLeast',
  'manual',
] as const;

export type ListSortMode = (typeof LIST_SORT_MODES)[number];

export function isKnownListSortMode(value: unknown): value is ListSortMode {
  return (LIST_SORT_MODES as readonly unknown[]).includes(value);
}

/** The modes in the device's old map of sort modes, which dates from before lists had a mode of their own. */
const LOCAL_MODES: readonly unknown[] = ['created', 'updated', 'alphabetical', 'reminder'];

/** Reads the device's own map from list id to sort mode; unreadable text gives an empty map. */
export function parseLocalListSortModes(text: unknown): Record<string, ListSortMode> {
  if (typeof text !== 'string' || !text) return {};
  try {
    const map = JSON.parse(text);
    if (!map || typeof map !== 'object' || Array.isArray(map)) return {};
    return Object.fromEntries(Object.entries(map).filter(([, mode]) => LOCAL_MODES.includes(mode))) as Record<
      string,
      ListSortMode
    >;
  } catch {
    return {};
  }
}
