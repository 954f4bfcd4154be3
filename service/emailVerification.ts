import type { Accounts } from './accounts';
import type { LiveChannel } from './live';
import { Refusal } from './refusal';
import type { Sharing } from './sharing';

const HOUR_MS = 60 * 60 * 1000;
const LIMITS = [
  { window: 'day', lengthMs: 24 * HOUR_MS, count: 20 },
  { window: 'hour', lengthMs: HOUR_MS, count: 5 },
] as const;

/** No mail leaves this service: an address is confirmed by the test controls alone. */
export class EmailVerification {
  readonly #sent = new Map<string, number[]>();

  constructor(
    private readonly accounts: Accounts,
    private readonly sharing: Sharing,
    private readonly live: LiveChannel,
  ) {}

  confirm(accountId: string): void {
    this.accounts.change(accountId, { emailVerified: true, emailVerificationRequired: false });
    this.sharing.claimInvites(accountId);
    this.live.send({ type: 'email_verified' }, { accountId });
  }

  /** False when the address needs no confirmation any more. */
  resend(accountId: string): boolean {
    if (!this.accounts.get(accountId).emailVerificationRequired) return false;
    const now = Date.now();
    const sent = this.#sent.get(accountId) ?? [];
    for (const { window, lengthMs, count } of LIMITS)
      if (sent.filter((time) => time > now - lengthMs).length >= count)
        throw new Refusal(429, 'RATE_LIMITED', 'Too many emails were sent. Try again later.', { window });
    this.#sent.set(accountId, [...sent, now]);
    return true;
  }
}
