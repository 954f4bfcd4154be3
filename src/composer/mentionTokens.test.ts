import { expect, test } from 'vitest';
import type { RosterMember } from '../sharing/listRoster';
import {
  caretAfterEdit,
  findMentionToken,
  type MentionContext,
  matchMentionCandidates,
  mentionChipLabel,
  mentionStripModel,
  removeMentionToken,
} from './mentionTokens';

const member = (userId: string, fields: Partial<RosterMember> = {}) => ({ userId, ...fields }) as RosterMember;
const ROSTER = [
  member('me', { displayName: 'Rūta', username: 'ruta', isSelf: true }),
  member('ona', { displayName: 'Ona Žemaitė', username: 'ona_z' }),
  member('jonas', { username: 'j.onas' }),
];

test.each([
  { text: '@', caret: 1, query: '' },
  { text: 'milk @ona today', caret: 8, query: 'on', end: 9 },
  { text: 'ona@post.lt', caret: 8, query: null },
  { text: '@ona milk', caret: 9, query: null },
  { text: 'milk\n@j', caret: 7, query: 'j' },
  { text: '@ona', caret: 0, query: null },
])('the token in "$text" at $caret', ({ text, caret, query, end = text.length }) => {
  const token = findMentionToken(text, caret);
  if (query === null) expect(token).toBeNull();
  else expect(token).toEqual({ start: text.indexOf('@'), end, query });
});

test('a selection holds no token', () => {
  expect(findMentionToken('@ona', 1, 3)).toBeNull();
});

test.each([
  { query: '', ids: ['me', 'ona', 'jonas'] },
  { query: 'ZEM', ids: ['ona'] },
  { query: 'rut', ids: ['me'] },
  { query: 'jo.n', ids: ['jonas'] },
  { query: 'As', ids: ['me'] },
  { query: 'x', ids: [] },
])('"$query" finds $ids', ({ query, ids }) => {
  expect(matchMentionCandidates(ROSTER, query, 'Aš').map(({ userId }) => userId)).toEqual(ids);
});

test.each([
  { text: 'milk @ona today', token: [5, 9], left: 'milk today', caret: 5 },
  { text: '@ona milk', token: [0, 4], left: 'milk', caret: 0 },
  { text: 'milk @ona', token: [5, 9], left: 'milk ', caret: 5 },
  { text: 'milk @ona\nbread', token: [5, 9], left: 'milk\nbread', caret: 4 },
  { text: 'milk\n@ona\nbread', token: [5, 9], left: 'milk\nbread', caret: 5 },
])('without its token "$text" reads "$left"', ({ text, token: [start, end], left, caret }) => {
  expect(removeMentionToken(text, { start, end })).toEqual({ text: left, caret });
});

test.each([
  ['milk', 'mxilk', 2],
  ['milk', 'mk', 1],
  ['aa', 'aaa', 3],
  ['', 'milk', 4],
])('from "%s" to "%s" the caret comes to %i', (before, after, caret) => {
  expect(caretAfterEdit(before, after)).toBe(caret);
});

const context: MentionContext = { roster: ROSTER, assigneeIds: [], eligible: true, canShare: true, selfAlias: '' };
const typed = (query: string) => ({ start: 0, end: query.length + 1, query });

test.each([
  { shown: 'the people', with: { token: typed('o') }, mode: 'candidates' },
  { shown: 'the tray when nobody matches', with: { token: typed('x'), assigneeIds: ['ona'] }, mode: 'tray' },
  { shown: 'the share hint on a list of one', with: { token: typed('o'), roster: [] }, mode: 'shareHint' },
  { shown: 'nothing after two letters there', with: { token: typed('on'), roster: [] }, mode: 'hidden' },
  { shown: 'nothing where mentions do not apply', with: { token: typed(''), eligible: false }, mode: 'hidden' },
])('the strip shows $shown', ({ with: given, mode }) => {
  expect(mentionStripModel({ ...context, ...given }).mode).toBe(mode);
});

test('a chip names a person by the first thing known', () => {
  expect(mentionChipLabel({ displayName: ' Ona Žemaitė' })).toBe('Ona');
  expect(mentionChipLabel({ email: 'ona@post.lt' })).toBe('ona');
  expect(mentionChipLabel({ email: '@post.lt' })).toBe('@post.lt');
});
