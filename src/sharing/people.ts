import type { Person } from './records';

type Named = Pick<Person, 'displayName' | 'username' | 'email'> | null | undefined;

/** How many avatars a row shows. Further people are summed up as "+N". */
export const MAX_AVATAR_DISCS = 3;

const trimmed = (text: string | null | undefined) => text?.trim() ?? '';

/** The name shown for a person; empty when there is none. */
export function displayLabel(person: Named): string {
  return trimmed(person?.displayName) || trimmed(person?.username) || trimmed(person?.email);
}

/** The second line about a person, below the name; may be empty. */
export function displaySecondary(person: Named): string {
  const username = trimmed(person?.username);
  if (username) return `@${username}`;
  const email = trimmed(person?.email);
  return email === displayLabel(person) ? '' : email;
}

/** The first character of the name, which may be an emoji of two code units. */
export function initialOf(person: Named): string {
  const [first = ''] = displayLabel(person);
  return first.toUpperCase();
}
