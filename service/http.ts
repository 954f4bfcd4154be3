import type { HttpBindings } from '@hono/node-server';
import { type Context, Hono } from 'hono';
import { isRecord } from '../src/lib/keyed';
import type { Fields } from './fields';
import { Refusal } from './refusal';
import type { Account, Session } from './tables';

export interface Env {
  Bindings: HttpBindings;
  Variables: { requestId: string; session: Session; account: Account };
}

export type Call = Context<Env>;

export const routes = () => new Hono<Env>();

/** Wraps data in the form that all successful responses have. The fields of `beside` stand next to `data`. */
export function answer(c: Call, data: unknown = null, beside: Fields = {}): Response {
  return c.json({ success: true, data, requestId: c.get('requestId'), ...beside });
}

export function refuse(c: Call, { status, code, message, details }: Refusal): Response {
  return c.json({ success: false, error: message, code, requestId: c.get('requestId'), ...details }, status);
}

/** Levels of nesting in a request. Devices send at most six; recursion into far more would overflow the stack. */
const MAX_DEPTH = 20;

function isDeeperThan(levels: number, value: unknown): boolean {
  if (typeof value !== 'object' || value === null) return false;
  return levels === 0 || Object.values(value).some((part) => isDeeperThan(levels - 1, part));
}

export async function bodyOf(c: Call): Promise<Fields> {
  const body = await c.req.json().catch(() => null);
  if (!isRecord(body)) throw new Refusal(400, 'INVALID_JSON', 'The request holds no JSON object');
  if (isDeeperThan(MAX_DEPTH, body)) throw new Refusal(400, 'INVALID_REQUEST', 'The request is nested too deeply');
  return body;
}

/**
 * The service's address as the device reaches it. If a proxy has turned an HTTPS request into an HTTP one, a header
 * says so. The address must then be HTTPS, since a page loaded over HTTPS may not call an HTTP address.
 */
export function originOf(c: Call): string {
  const { origin, host } = new URL(c.req.url);
  return c.req.header('x-forwarded-proto') === 'https' ? `https://${host}` : origin;
}

/** The URL to which the link in a confirmation email leads. */
export const verificationPageOf = (c: Call) => `${originOf(c)}/api/v1/auth/verify-email`;

export function callerOf(c: Call) {
  const { accountId, clientId } = c.get('session');
  return { accountId, clientId };
}
