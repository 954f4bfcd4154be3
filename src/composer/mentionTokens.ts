import { canonicalizeUsername } from '../lib/usernames';
import type { RosterMember } from '../sharing/listRoster';

// How an "@" and the letters after it name a person. Positions count UTF-16 code units, as the field reports them.

export interface MentionToken {
  start: number;
  /** The end of the word that holds the caret. */
  end: number;
  /** What stands between the "@" and the caret. */
  query: string;
}

export type MentionMode = 'hidden' | 'candidates' | 'shareHint' | 'tray';

export interface MentionContext {
  /** The people who can be assigned on the task's list. */
  roster: readonly RosterMember[];
  assigneeIds: readonly string[];
  /** Whether the item being written can have assignees. */
  eligible: boolean;
  /** Whether the list could be shared. */
  canShare: boolean;
  /** The word for the user, such as "Me", by which they can mention themselves. */
  selfAlias: string;
}

export interface MentionStrip {
  mode: MentionMode;
  candidates: readonly RosterMember[];
}

const SHARE_HINT_MAX_QUERY = 2;
export const NO_CANDIDATES: readonly RosterMember[] = Object.freeze([]);
const HIDDEN_STRIP: MentionStrip = Object.freeze({ mode: 'hidden', candidates: NO_CANDIDATES });

const isSpace = (character: string | undefined) => character !== undefined && /\s/.test(character);
const isBlank = (character: string | undefined) => character === ' ' || character === '\t';

export function findMentionToken(text: unknown, start: number, end = start): MentionToken | null {
  if (typeof text !== 'string' || !Number.isInteger(start) || start !== end || start < 1 || start > text.length)
    return null;

  let at = start - 1;
  while (at >= 0 && text[at] !== '@' && !isSpace(text[at])) at--;
  // An "@" inside a word belongs to an e-mail address.
  if (text[at] !== '@' || (at > 0 && !isSpace(text[at - 1]))) return null;

  let wordEnd = start;
  while (wordEnd < text.length && !isSpace(text[wordEnd])) wordEnd++;
  return { start: at, end: wordEnd, query: text.slice(at + 1, start) };
}

/** Where the caret stands after an edit: right behind what was inserted or changed. */
export function caretAfterEdit(before: string, after: string): number {
  const shorter = Math.min(before.length, after.length);
  let prefix = 0;
  while (prefix < shorter && before[prefix] === after[prefix]) prefix++;
  let suffix = 0;
  while (suffix < shorter - prefix && before[before.length - 1 - suffix] === after[after.length - 1 - suffix]) suffix++;
  return after.length - suffix;
}

/** Removes a typed mention and one of the spaces around it. A line break is removed only if there is no space. */
export function removeMentionToken(
  text: string,
  { start, end }: Pick<MentionToken, 'start' | 'end'>,
): { text: string; caret: number } {
  let before = text.slice(0, start);
  let after = text.slice(end);
  const last = before.at(-1);
  if (isSpace(after[0])) {
    if (!before) after = after.slice(1);
    else if (isSpace(last)) {
      if (isBlank(after[0]) || !isBlank(last)) after = after.slice(1);
      else before = before.slice(0, -1);
    }
  }
  return { text: before + after, caret: before.length };
}

/** Removes accents and letter case, so that they do not count in a comparison. */
const foldLetters = (text: string | null | undefined) =>
  (text ?? '')
    .normalize('NFD')
    .replace(/[\u0300-\u036f]/g, '')
    .toLowerCase();
const fold = (text: string | null | undefined) => foldLetters(text).trim();

const hasWordFrom = (folded: string, query: string) => folded.split(/\s+/).some((word) => word.startsWith(query));

/** People with a username, or a word in their name, that begins with the query. `selfAlias` also finds the user. */
export function matchMentionCandidates(
  roster: readonly RosterMember[] | null | undefined,
  query: string,
  selfAlias = '',
): readonly RosterMember[] {
  if (!roster?.length) return NO_CANDIDATES;
  const folded = fold(query);
  if (!folded) return roster;

  const name = foldLetters(canonicalizeUsername(query));
  const alias = fold(selfAlias);
  return roster.filter(
    ({ username, displayName, isSelf }) =>
      (!!name && !!username && foldLetters(canonicalizeUsername(username)).startsWith(name)) ||
      hasWordFrom(fold(displayName), folded) ||
      (isSelf && hasWordFrom(alias, folded)),
  );
}

/** What the strip above the composer shows. */
export function mentionStripModel({
  token,
  roster,
  assigneeIds,
  eligible,
  canShare,
  selfAlias,
}: MentionContext & { token: MentionToken | null }): MentionStrip {
  if (!eligible) return HIDDEN_STRIP;
  if (token && roster.length) {
    const candidates = matchMentionCandidates(roster, token.query, selfAlias);
    if (candidates.length) return { mode: 'candidates', candidates };
  } else if (token && canShare && token.query.length < SHARE_HINT_MAX_QUERY) {
    return { mode: 'shareHint', candidates: NO_CANDIDATES };
  }
  return assigneeIds.length ? { mode: 'tray', candidates: NO_CANDIDATES } : HIDDEN_STRIP;
}

type Named = Partial<Pick<RosterMember, 'displayName' | 'username' | 'email'>>;

export function mentionChipLabel({ displayName, username, email }: Named): string {
  const address = email?.trim() ?? '';
  return displayName?.trim().split(/\s+/)[0] || username?.trim() || address.split('@')[0] || address;
}

export function mentionChipHandle({ username }: Named): string {
  const name = username?.trim();
  return name ? `@${name}` : '';
}
