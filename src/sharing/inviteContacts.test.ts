import { expect, test } from 'vitest';
import { excludeMembers, isAddress, matchContacts, unlistedSearchHits } from './inviteContacts';
import type { ShareMember } from './records';

const PEOPLE = [
  { userId: 'inside', displayName: 'Joana' },
  { userId: 'later word', displayName: 'Ona Anaitė' },
  { userId: 'address', email: 'ANA@post.lt' },
  { userId: 'dots', username: 'a.n_a' },
  { userId: 'nobody', displayName: ' ' },
];
const idsOf = (people: ReadonlyArray<{ userId?: string | null }>) => people.map(({ userId }) => userId);

test.each([
  { query: ' @ana ', ids: ['dots', 'later word', 'address', 'inside'] },
  { query: 'ana@post.lt', ids: ['address'] },
  // Usernames are compared without dots and underscores, so nothing is left to search for.
  { query: '._', ids: [] },
  { query: '.', ids: ['address'] },
  { query: '  ', ids: idsOf(PEOPLE) },
])('"$query" finds $ids', ({ query, ids }) => {
  expect(idsOf(matchContacts(PEOPLE, query))).toEqual(ids);
});

test('who is in the share or has been asked is not offered, who declined is', () => {
  const members = [
    { userId: 'joined', status: 'accepted' },
    { userId: null, email: 'Asked@post.lt ', status: 'pending' },
    { userId: 'declined', status: 'declined' },
  ] as ShareMember[];
  const people = [{ userId: 'joined' }, { email: 'asked@POST.lt' }, { userId: 'declined' }, { userId: 'new' }];
  expect(idsOf(excludeMembers(people, members))).toEqual(['declined', 'new']);
  expect(idsOf(unlistedSearchHits(people.slice(2), [{ userId: 'new' }], members))).toEqual(['declined']);
});

test.each(['a@b.c', 'Anna.B@x.post.lt'])('%s is an address', (text) => expect(isAddress(text)).toBe(true));
test.each(['a@b', '@b.c', 'a@.c', 'a@b.', 'a b@c.d', 'a@b@c.d'])('%s is none', (text) =>
  expect(isAddress(text)).toBe(false),
);
