import { randomBytes, scrypt, timingSafeEqual } from 'node:crypto';
import { promisify } from 'node:util';
import { Refusal } from './refusal';

const derive = promisify<string, Buffer, number, Buffer>(scrypt);
const KEY_BYTES = 32;
const MIN_LENGTH = 8;
const MAX_LENGTH = 128;

/** Returns the salt and the derived key. The password itself is stored nowhere. */
export async function hashPassword(password: unknown): Promise<string> {
  if (typeof password !== 'string' || password.length < MIN_LENGTH || password.length > MAX_LENGTH)
    throw new Refusal(
      400,
      'PASSWORD_INVALID',
      `Passwords need at least ${MIN_LENGTH} and at most ${MAX_LENGTH} characters.`,
    );
  const salt = randomBytes(16);
  const key = await derive(password, salt, KEY_BYTES);
  return `${salt.toString('base64url')}.${key.toString('base64url')}`;
}

export async function isPassword(password: string, hash: string): Promise<boolean> {
  const [salt, key] = hash.split('.').map((part) => Buffer.from(part, 'base64url'));
  return timingSafeEqual(await derive(password, salt, KEY_BYTES), key);
}
