import type { Accounts } from './accounts';
import type { LiveChannel } from './live';
import { Refusal } from './refusal';
import type { Seals } from './seals';
import type { Sharing } from './sharing';

const HOUR_MS = 60 * 60 * 1000;
const LIMITS = [
  { window: 'day', lengthMs: 24 * HOUR_MS, count: 20 },
  { window: 'hour', lengthMs: HOUR_MS, count: 5 },
] as const;

const LINK_LIFETIME_MS = 24 * HOUR_MS;

interface LinkClaims {
  accountId: string;
  email: string;
}

/** No mail leaves this service: the link that confirms an address is printed to its console. */
export class EmailVerification {
  readonly #sent = new Map<string, number[]>();

  constructor(
    private readonly accounts: Accounts,
    private readonly sharing: Sharing,
    private readonly live: LiveChannel,
    private readonly seals: Seals,
  ) {}

  /** Returns the link that confirms the account's email address. `page` is the URL of the page that it opens. */
  linkFor(accountId: string, page: string): string {
    const { email } = this.accounts.get(accountId);
    return `${page}?token=${this.seals.seal('verify-email', { accountId, email }, LINK_LIFETIME_MS)}`;
  }

  sendLink(accountId: string, page: string): void {
    console.log(`To confirm ${this.accounts.get(accountId).email}, open ${this.linkFor(accountId, page)}`);
  }

  /** Confirms the address that the link is for. False if the link is not ours or expired, or its account has gone. */
  openLink(token: string): boolean {
    const claims = this.seals.open<LinkClaims>('verify-email', token);
    const account = claims && this.accounts.byEmail(claims.email);
    if (!account || account.id !== claims.accountId) return false;
    if (account.emailVerificationRequired) this.confirm(account.id);
    return true;
  }

  confirm(accountId: string): void {
    this.accounts.change(accountId, { emailVerified: true, emailVerificationRequired: false });
    this.sharing.claimInvites(accountId);
    this.live.send({ type: 'email_verified' }, { accountId });
  }

  /** Sends the link again. Returns false if the address needs no confirmation any more. */
  resend(accountId: string, page: string): boolean {
    if (!this.accounts.get(accountId).emailVerificationRequired) return false;
    const now = Date.now();
    const sent = this.#sent.get(accountId) ?? [];
    for (const { window, lengthMs, count } of LIMITS)
      if (sent.filter((time) => time > now - lengthMs).length >= count)
        throw new Refusal(429, 'RATE_LIMITED', 'Too many emails were sent. Try again later.', { window });
    this.#sent.set(accountId, [...sent, now]);
    this.sendLink(accountId, page);
    return true;
  }
}
