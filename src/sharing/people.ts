import type { Person } from './records';

type Named = Pick<Person, 'displayName' | 'username' | 'email'> | null | undefined;

/** More people than these show as "+N" beside a row's discs. */
export const MAX_AVATAR_DISCS = 3;

const trimmed = (text: string | null | undefined) => text?.trim() ?? '';

/** The name shown for a person; empty when there is none. */
export function displayLabel(person: Named): string {
  return trimmed(person?.displayName) || trimmed(person?.username) || trimmed(person?.email);
}

/** The line under that name; it may be empty. */
export function displaySecondary(person: Named): string {
  const username = trimmed(person?.username);
  if (username) return `@${username}`;
  const email = trimmed(person?.email);
  return email === displayLabel(person) ? '' : email;
}

/** The whole first character, also when it is an emoji. */
export function initialOf(person: Named): string {
  const [first = ''] = displayLabel(person);
  return first.toUpperCase();
}
