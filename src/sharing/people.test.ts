import { expect, test } from 'vitest';
import { displayLabel, displaySecondary, initialOf } from './people';
import type { OwnedShare, SharedWithMeEntry } from './records';
import { buildUserLookup } from './userResolver';

test.each([
  [{ displayName: 'Ana', username: 'ana', email: 'a@x.lt' }, 'Ana', '@ana'],
  [{ displayName: '  ', username: 'ana' }, 'ana', '@ana'],
  [{ displayName: 'Ana', email: 'a@x.lt' }, 'Ana', 'a@x.lt'],
  [{ email: 'a@x.lt' }, 'a@x.lt', ''],
  [null, '', ''],
])('%o', (person, label, secondary) => {
  expect([displayLabel(person), displaySecondary(person)]).toEqual([label, secondary]);
});

test('an initial is a whole character', () => {
  expect(initialOf({ displayName: '🦊 fox' })).toBe('🦊');
});

test('the record that knows more of a person wins', () => {
  const bo = { userId: 'bo', displayName: 'Bo', email: 'bo@x.lt' };
  const entry = (owner: object, members: object[]) => ({ owner, members }) as unknown as SharedWithMeEntry;
  const lookup = buildUserLookup({ id: 'me', email: 'me@x.lt' }, [] as OwnedShare[], [
    entry(bo, [{ userId: 'cy', email: 'hidden' }]),
    entry({ userId: 'di' }, [{ userId: 'bo', displayName: 'Bo' }]),
  ]);
  expect(lookup('bo')?.email).toBe('bo@x.lt');
  expect(lookup('cy')).toMatchObject({ email: null, isSelf: false });
  expect(lookup('me')?.isSelf).toBe(true);
  expect(lookup(null)).toBeNull();
});
