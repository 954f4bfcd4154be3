import { isRecord } from '../lib/keyed';

/**
 * Throws when an answer lacks required fields. Otherwise it would pass for an empty answer: changes would count as
 * sent, and rows as deleted.
 */
export function complete<Answer>(data: Answer, isComplete: (answer: Record<string, unknown>) => boolean): Answer {
  if (isRecord(data) && isComplete(data)) return data;
  throw new Error('The answer of the service is incomplete');
}

export function completeList<Item>(data: Item[]): Item[] {
  if (Array.isArray(data)) return data;
  throw new Error('The answer of the service is incomplete');
}
