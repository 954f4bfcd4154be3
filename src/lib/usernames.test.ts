import { expect, test } from 'vitest';
import { isSameUsernameIdentity, usernameErrorKey, validateUsername } from './usernames';

test.each([
  ['spaces around three letters', ' jon ', null],
  ['capitals', 'Ona.Petra_1', null],
  ['too short comes before its characters', 'ą!', 'TOO_SHORT'],
  ['thirty letters', 'a'.repeat(30), null],
  ['one letter more', 'a'.repeat(31), 'TOO_LONG'],
  ['an accent', 'žydrė', 'INVALID_CHARS'],
  ['a space inside', 'ona petra', 'INVALID_CHARS'],
  ['a dot at the end', 'ona.', 'BAD_EDGES'],
  ['two separators', 'o._na', 'CONSECUTIVE_SEPARATORS'],
  ['a reserved name with a dot inside', 'm.e', 'RESERVED'],
  ['the product and a function', 'tolvo_hq', 'RESERVED'],
  ['the product and another word', 'tolvohqs', null],
])('%s', (_case, name, code) => {
  expect(validateUsername(name)).toEqual(code ? { ok: false, code } : { ok: true });
});

test('case, spaces, dots and underscores make no other person', () => {
  expect(isSameUsernameIdentity(' Ona.Petra', 'onapet_ra')).toBe(true);
  expect(isSameUsernameIdentity('', '')).toBe(false);
});

test('an unknown reason of the service has a text too', () => {
  expect(usernameErrorKey('constructor')).toBe('profile.username.errors.invalid');
  expect(usernameErrorKey('TAKEN')).toBe('profile.username.errors.taken');
});
