import { canonicalizeUsername } from '../lib/usernames';
import type { ShareMember } from './records';
import type { InviteTarget, PersonHit } from './sharesApi';

// The people whom the invite form offers: whom the user invited before, and whom the service finds.

const emailOf = ({ email }: { email?: string | null }) => email?.trim().toLowerCase() ?? '';

const isActive = ({ status }: ShareMember) => status === 'pending' || status === 'accepted';

/** What is looked for, without the "@" of a username. */
function bareQuery(text: string): string {
  return text.trim().replace(/^@+/, '').trim();
}

/** Names one contact across fetches. */
export function contactKey(person: PersonHit): string {
  return person.userId ? `user:${person.userId}` : `email:${emailOf(person)}`;
}

/** Null for somebody who cannot be invited. */
export function contactTarget({ userId, email }: PersonHit): InviteTarget | null {
  if (userId) return { userId };
  const address = email?.trim();
  return address ? { email: address } : null;
}

/** Leaves out who is in the share or has been asked. */
export function excludeMembers(people: readonly PersonHit[], members: readonly ShareMember[]): readonly PersonHit[] {
  const active = members.filter(isActive);
  const ids = new Set(active.map(({ userId }) => userId).filter(Boolean));
  const addresses = new Set(active.map(emailOf).filter(Boolean));
  return people.filter((person) => !ids.has(person.userId) && !addresses.has(emailOf(person)));
}

/** 0 is the best match; null is none. */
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

/** Whom the service found beyond the contacts on show. */
export function unlistedSearchHits(
  hits: readonly PersonHit[],
  contacts: readonly PersonHit[],
  members: readonly ShareMember[],
): PersonHit[] {
  const listed = new Set([...contacts, ...members.filter(isActive)].map(({ userId }) => userId).filter(Boolean));
  return hits.filter(({ userId }) => !listed.has(userId));
}

/** One "@", and a dot with something on both sides after it. */
export function isAddress(text: string): boolean {
  return /^[^\s@]+@[^\s@]+\.[^\s@]+$/.test(text);
}
