import { expect, test } from 'vitest';
import { foldsFor, type ModelFrame, transitionFor } from './dayListTransitions';
import type { DayRow } from './dayRow';

const frame = (ids: string, { viewKey = 'today', revealed = false } = {}): ModelFrame => ({
  rows: [...ids].map((id) => ({ id }) as DayRow),
  viewKey,
  revealed,
});

const shown = frame('ab');
const sync = { ids: new Set<string>(), until: 0 };
const sliding = { id: 'n', slide: true };
const still = { id: 'n', slide: false };

test.each<
  [string, ModelFrame | undefined, ModelFrame, typeof sliding | null, typeof sync | null, string, string | null]
>([
  ['the first model', undefined, shown, sliding, null, 'swap', null],
  ['another view', shown, frame('cd', { viewKey: 'tomorrow' }), null, sync, 'swap', null],
  ['another view with the new row', shown, frame('n', { viewKey: 'tomorrow' }), sliding, null, 'swap', 'n'],
  ['a new row that others do not make room for', shown, frame('abn'), still, null, 'swap', 'n'],
  ['a new row that others make room for', shown, frame('nab'), sliding, sync, 'arrival', null],
  ['the same rows', shown, { ...shown, revealed: true }, null, sync, 'update', null],
  ['opened completed rows', shown, frame('abx', { revealed: true }), null, sync, 'expand', null],
  ['closed completed rows', frame('abx', { revealed: true }), shown, null, null, 'collapse', null],
  ['rows that a sync changed', shown, frame('ba'), null, sync, 'sync', null],
  ['an edit after the arrival has landed', frame('nab'), frame('nab'), sliding, null, 'update', null],
])('%s', (_, previous, next, arrival, syncArrival, kind, enter) => {
  expect(transitionFor(previous, next, arrival, syncArrival)).toEqual({ kind, enter });
});

test('rows that were just hidden fold, on the same page only', () => {
  const hidden = new Set('bx');
  expect(foldsFor(shown, frame('a'), hidden)).toEqual(['b']);
  expect(foldsFor(shown, frame('a', { viewKey: 'tomorrow' }), hidden)).toEqual([]);
  expect(foldsFor(shown, shown, hidden)).toEqual([]);
});
