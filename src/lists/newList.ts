import { effectiveListSortKey, sortKeyAtEnd } from '../db/listOrder';
import type { List } from '../db/records';
import { getCurrentDateTimeString } from '../lib/dates';
import { newId } from '../lib/ids';
import { keyBetween } from '../lib/sortKeys';
import { firstUnusedPresetColor } from '../store/listNames';

const PLACEHOLDERS = [
  'Stuff I keep forgetting',
  "Tomorrow-me's problem",
  'Definitely not procrastinating',
  'Ambitious side quests',
  'Things on fire',
  'Pretending to be productive',
  'Adulting',
  'Future regrets',
  "Pretend it's urgent",
  'Boring but important',
  'Doom pile',
  'Probably overdue',
  'Errands and excuses',
  'Important-ish',
  'Not today, maybe Tuesday',
];

/**
 * A name for lists that the user leaves unnamed. Pick one per sheet, so that the name shown there is the name saved.
 */
export function pickPlaceholder(): string {
  return PLACEHOLDERS[Math.floor(Math.random() * PLACEHOLDERS.length)];
}

/** The name to store, or null if there is none. Emptying the field keeps the old name. */
export function nameToSave(typed: string, list: List, isNew: boolean, placeholder: string): string | null {
  return typed.trim() || (isNew ? placeholder : list.list) || null;
}

function sortKeyAfter(list: List | null, lists: readonly List[]): string {
  if (!list) return sortKeyAtEnd(lists);
  const index = lists.findIndex(({ id }) => id === list.id);
  const next = index < 0 ? undefined : lists[index + 1];
  try {
    return keyBetween(effectiveListSortKey(list), next ? effectiveListSortKey(next) : null);
  } catch {
    // No sort key fits between two equal ones, or next to an invalid one. The new list then goes to the end.
    return sortKeyAtEnd(lists);
  }
}

/** A record for a new list, which the edit sheet completes. Nothing is stored until the user saves the sheet. */
export function newListAfter(list: List | null, lists: readonly List[]): List {
  return {
    id: newId(),
    color: firstUnusedPresetColor(lists),
    list: '',
    sortKey: sortKeyAfter(list, lists),
    sortKeyUpdatedAt: getCurrentDateTimeString(),
  };
}
