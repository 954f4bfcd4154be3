import { compareText } from '../lib/sortKeys';

// The ids of the people a task is assigned to have one normal form: trimmed, lower case, unique and sorted.

export const MAX_ASSIGNEES = 20;

/** One shared array for all tasks without assignees: a new one each time would look like a change to selectors. */
export const EMPTY_ASSIGNEES = Object.freeze([]) as unknown as string[];

function parseIds(value: unknown): unknown {
  if (typeof value !== 'string') return value;
  try {
    return JSON.parse(value);
  } catch {
    return null;
  }
}

const normalizeId = (id: unknown) => (typeof id === 'string' ? id.trim().toLowerCase() : '');

/**
 * Brings the ids of assignees into their normal form. Accepts an array or its JSON text; anything else gives no ids.
 */
export function normalizeAssigneeIds(value: unknown): string[] {
  const given = parseIds(value);
  if (!Array.isArray(given) || !given.length) return EMPTY_ASSIGNEES;
  const ids = new Set(given.map(normalizeId).filter(Boolean));
  return ids.size ? [...ids].sort(compareText) : EMPTY_ASSIGNEES;
}

/** The assignees' ids as the JSON text that a row stores; null when there are none. */
export function serializeAssigneeIds(value: unknown): string | null {
  const ids = normalizeAssigneeIds(value);
  return ids.length ? JSON.stringify(ids) : null;
}

export function sameAssigneeIds(a: unknown, b: unknown): boolean {
  const left = normalizeAssigneeIds(a);
  const right = normalizeAssigneeIds(b);
  return left.length === right.length && left.every((id, index) => id === right[index]);
}

export function addAssigneeId(ids: unknown, id: string): string[] {
  return normalizeAssigneeIds([...normalizeAssigneeIds(ids), id]);
}

export function removeAssigneeId(ids: unknown, id: string): string[] {
  const removed = normalizeId(id);
  return normalizeAssigneeIds(normalizeAssigneeIds(ids).filter((other) => other !== removed));
}

export function toggleAssigneeId(ids: unknown, id: string): string[] {
  return normalizeAssigneeIds(ids).includes(normalizeId(id)) ? removeAssigneeId(ids, id) : addAssigneeId(ids, id);
}

/** True if the change adds assignees beyond the limit. A task that has too many already may still lose or swap some. */
export function wouldExceedAssigneeLimit(before: unknown, after: unknown): boolean {
  const length = normalizeAssigneeIds(after).length;
  return length > MAX_ASSIGNEES && length > normalizeAssigneeIds(before).length;
}
