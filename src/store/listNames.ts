import type { List } from '../db/records';

/** The stored names of the seeded lists, by translation key. */
const SEED_NAMES: Record<string, string> = { work: 'Work', personal: 'Personal', groceries: 'Groceries' };

/** Colours for new lists, in the palette's order. Once lists use all of them, the first one is used again. */
export const PRESET_COLORS = ['#7BA5FF', '#EB95FC', '#F27562', '#FF9E61', '#FCBB2C', '#43CFB7', '#61BD65', '#9F9F9F'];

type Translate = (key: string, options: { defaultValue: string }) => string;

/** The name of a seeded list is translated until somebody renames it. */
export function listDisplayName(
  list: Pick<List, 'list' | 'translationKey'> | null | undefined,
  translate?: Translate,
): string {
  const name = list?.list ?? '';
  const key = list?.translationKey;
  if (!key || !translate || !Object.hasOwn(SEED_NAMES, key) || name.trim() !== SEED_NAMES[key]) return name;
  return translate(`lists.${key}`, { defaultValue: name });
}

export function firstUnusedPresetColor(lists: ReadonlyArray<Pick<List, 'color'>> | null | undefined): string {
  const used = new Set(lists?.map(({ color }) => color));
  return PRESET_COLORS.find((color) => !used.has(color)) ?? PRESET_COLORS[0];
}
