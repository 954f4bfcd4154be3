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

/** A name for a new list that gets no other. Drawn once for each showing, so that the name seen is the name given. */
export function pickPlaceholder(): string {
  return PLACEHOLDERS[Math.floor(Math.random() * PLACEHOLDERS.length)];
}

/** The name to store: null when there is none. A name that was emptied stays what it was. */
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
    // Two lists with the same key, or with one that is no key, leave no place between them.
    return sortKeyAtEnd(lists);
  }
}

/** The record that the edit sheet completes; nothing is stored before it saves. */
export function newListAfter(list: List | null, lists: readonly List[]): List {
  return {
    id: newId(),
    color: firstUnusedPresetColor(lists),
    list: '',
    sortKey: sortKeyAfter(list, lists),
    sortKeyUpdatedAt: getCurrentDateTimeString(),
  };
}
