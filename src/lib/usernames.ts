// The rules for usernames. The local service applies them, too.

const MIN_LENGTH = 3;
const MAX_LENGTH = 30;

/**
 * Reserved usernames. A new name is compared in its canonical form, so adding a dot or an underscore to a reserved name
 * does not make it valid.
 */
const RESERVED = new Set(
  `admin administrator support help helpdesk tolvo system root api www mail settings setting login signin signup
  register account accounts billing payment security abuse moderator mod staff official team me you null undefined none
  everyone here all anyone nobody user users guest anonymous notifications about terms privacy legal contact status blog
  docs app apps dashboard home search explore new edit delete profile avatar shares share invite invites`.split(/\s+/),
);
const RESERVED_FORM = /^tolvo(team|support|official|app|hq|help|admin)$/;

const ERROR_KEYS = {
  TOO_SHORT: 'profile.username.errors.tooShort',
  TOO_LONG: 'profile.username.errors.tooLong',
  INVALID_CHARS: 'profile.username.errors.invalidChars',
  BAD_EDGES: 'profile.username.errors.badEdges',
  CONSECUTIVE_SEPARATORS: 'profile.username.errors.consecutiveSeparators',
  RESERVED: 'profile.username.errors.reserved',
  /** Only the service can tell that a username is taken. */
  TAKEN: 'profile.username.errors.taken',
} as const;

export type UsernameError = Exclude<keyof typeof ERROR_KEYS, 'TAKEN'>;
export type UsernameResult = { ok: true } | { ok: false; code: UsernameError };

/** Two usernames with the same canonical form name the same person. */
export function canonicalizeUsername(text: string): string {
  return text.trim().toLowerCase().normalize('NFKC').replace(/[._]/g, '');
}

export function usernameErrorIn(text: string): UsernameError | null {
  const trimmed = text.trim();
  if (trimmed.length < MIN_LENGTH) return 'TOO_SHORT';
  if (trimmed.length > MAX_LENGTH) return 'TOO_LONG';
  const name = trimmed.toLowerCase();
  if (!/^[a-z0-9._]*$/.test(name)) return 'INVALID_CHARS';
  if (/^[._]|[._]$/.test(name)) return 'BAD_EDGES';
  if (/[._]{2}/.test(name)) return 'CONSECUTIVE_SEPARATORS';
  const canonical = canonicalizeUsername(trimmed);
  return RESERVED.has(canonical) || RESERVED_FORM.test(canonical) ? 'RESERVED' : null;
}

/** Ignores spaces around the username, so callers must trim it themselves before they send it. */
export function validateUsername(text: string): UsernameResult {
  const code = usernameErrorIn(text);
  return code ? { ok: false, code } : { ok: true };
}

export function isSameUsernameIdentity(a: string | null | undefined, b: string | null | undefined): boolean {
  return !!a && !!b && canonicalizeUsername(a) === canonicalizeUsername(b);
}

export function usernameErrorKey(code: string | null | undefined) {
  return code && Object.hasOwn(ERROR_KEYS, code)
    ? ERROR_KEYS[code as keyof typeof ERROR_KEYS]
    : 'profile.username.errors.invalid';
}
