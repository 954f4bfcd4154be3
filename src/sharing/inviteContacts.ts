import { canonicalizeUsername } from '../lib/usernames';
import type { ShareMember } from './records';
import type { InviteTarget, PersonHit } from './sharesApi';

// The people that the invite form offers: those the user has invited before, and those the service finds.

const emailOf = ({ email }: { email?: string | null }) => email?.trim().toLowerCase() ?? '';

const isActive = ({ status }: ShareMember) => status === 'pending' || status === 'accepted';

/** The text to search for, without the "@" of a username. */
function bareQuery(text: string): string {
  return text.trim().replace(/^@+/, '').trim();
}

/** Identifies a contact across fetches. */
export function contactKey(person: PersonHit): string {
  return person.userId ? `user:${person.userId}` : `email:${emailOf(person)}`;
}

/** How the service identifies a person to invite; null for one who cannot be invited. */
export function contactTarget({ userId, email }: PersonHit): InviteTarget | null {
  if (userId) return { userId };
  const address = email?.trim();
  return address ? { email: address } : null;
}

/** Leaves out the people who are in the share or have been invited to it. */
export function excludeMembers(people: readonly PersonHit[], members: readonly ShareMember[]): readonly PersonHit[] {
  const active = members.filter(isActive);
  const ids = new Set(active.map(({ userId }) => userId).filter(Boolean));
  const addresses = new Set(active.map(emailOf).filter(Boolean));
  return people.filter((person) => !ids.has(person.userId) && !addresses.has(emailOf(person)));
}

/** How well a person matches the query: 0 is best, null is no match. */
function rankOf(person: PersonHit, query: string, canonical: string): number | null {
  const username = canonical && person.username ? canonicalizeUsername(person.username) : '';
  const name = person.displayName?.trim().toLowerCase() ?? '';
  const texts: Array<[text: string, sought: string]> = [
    [emailOf(person), query],
    [name, query],
  ];
  if (username) texts.push([username, canonical]);

  if (texts.some(([text, sought]) => text === sought)) return 0;
  if (texts.some(([text, sought]) => text.startsWith(sought))) return 1;
  if (name.split(/\s+/).some((word) => word.startsWith(query))) return 1;
  return texts.some(([text, sought]) => text.includes(sought)) ? 2 : null;
}

/** The people that match, best first; all of them for an empty query. */
export function matchContacts(people: readonly PersonHit[], text: string): readonly PersonHit[] {
  const query = bareQuery(text).toLowerCase();
  if (!query) return people;
  const canonical = canonicalizeUsername(query);
  return people
    .map((person) => ({ person, rank: rankOf(person, query, canonical) }))
    .filter(({ rank }) => rank !== null)
    .sort((a, b) => a.rank! - b.rank!)
    .map(({ person }) => person);
}

/** The people found by the service, without the contacts already shown and the share's members. */
export function unlistedSearchHits(
  hits: readonly PersonHit[],
  contacts: readonly PersonHit[],
  members: readonly ShareMember[],
): PersonHit[] {
  const listed = new Set([...contacts, ...members.filter(isActive)].map(({ userId }) => userId).filter(Boolean));
  return hits.filter(({ userId }) => !listed.has(userId));
}

/** A rough check for an e-mail address: one "@", and after it a dot with something on both sides. */
export function isAddress(text: string): boolean {
  return /^[^\s@]+@[^\s@]+\.[^\s@]+$/.test(text);
}
