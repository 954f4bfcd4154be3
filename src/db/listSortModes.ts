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

/**
 * The sort modes that earlier versions knew. They stored each list's mode on the device only, in a map from list id to
 * mode.
 */
const LOCAL_MODES: readonly unknown[] = ['created', 'updated', 'alphabetical', 'reminder'];

/**
 * Reads the map from list id to sort mode that earlier versions stored on this device. Unreadable text gives an empty
 * map.
 */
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
