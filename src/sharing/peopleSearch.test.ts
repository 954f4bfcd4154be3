import { beforeEach, expect, test, vi } from 'vitest';
import { createPeopleSearch, NOBODY_FOUND, SEARCH_DELAY_MS } from './peopleSearch';
import type { PersonHit } from './sharesApi';

let answers: Record<string, (hits: PersonHit[] | Error) => void>;
let shown: typeof NOBODY_FOUND;
let search: ReturnType<typeof createPeopleSearch>;

beforeEach(() => {
  vi.useFakeTimers();
  answers = {};
  shown = NOBODY_FOUND;
  const ask = (text: string) =>
    new Promise<PersonHit[]>((resolve, reject) => {
      answers[text] = (hits) => (hits instanceof Error ? reject(hits) : resolve(hits));
    });
  search = createPeopleSearch(ask, (change) => (shown = change(shown)));
});

const type = async (text: string, restMs = SEARCH_DELAY_MS) => {
  search.typed(text);
  await vi.advanceTimersByTimeAsync(restMs);
};
const answer = async (text: string, hits: PersonHit[] | Error) => {
  answers[text](hits);
  await vi.advanceTimersByTimeAsync(0);
};
const ANNA = [{ userId: 'anna' }];

test('only the text at which somebody rests is searched, and from three letters on', async () => {
  await type('@an');
  await type('ann', SEARCH_DELAY_MS - 1);
  await type('anna');
  expect(Object.keys(answers)).toEqual(['anna']);
  expect(shown).toEqual({ hits: [], isSearching: true });
  await answer('anna', ANNA);
  expect(shown).toEqual({ hits: ANNA, isSearching: false });
});

test('an answer that comes after a later search has begun shows nothing', async () => {
  await type('ann');
  await type('anna');
  await answer('anna', ANNA);
  await answer('ann', [{ userId: 'annette' }]);
  expect(shown.hits).toEqual(ANNA);
});

test('an answer is taken while the next search still waits, and that one is still waited for', async () => {
  await type('ann');
  await type('anna', 100);
  await answer('ann', ANNA);
  expect(shown).toEqual({ hits: ANNA, isSearching: true });
});

test.each([
  { what: 'somebody was picked', act: () => search.drop() },
  { what: 'the text became too short', act: () => search.typed('an') },
])('after $what neither an answer nor a waiting search shows anything', async ({ act }) => {
  await type('ann');
  await type('anna', 100);
  act();
  await answer('ann', ANNA);
  await vi.advanceTimersByTimeAsync(SEARCH_DELAY_MS);
  expect(Object.keys(answers)).toEqual(['ann']);
  expect(shown).toEqual(NOBODY_FOUND);
});

test('a search that fails finds nobody', async () => {
  await type('anna');
  await answer('anna', ANNA);
  await type('bruno');
  await answer('bruno', new Error('offline'));
  expect(shown).toEqual(NOBODY_FOUND);
});
