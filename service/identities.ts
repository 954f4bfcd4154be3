import { isRecord } from '../src/lib/keyed';
import { emailOf, type Fields, optionalText } from './fields';
import { Refusal } from './refusal';

const PREFIX = 'local-identity.';

export interface Identity {
  email: string;
  name: string | null;
}

/**
 * Reads the token of the account chooser that stands in for an identity provider: "local-identity." and the Base64 text
 * of a JSON object with `email` and `name`. It is not signed, so it opens no account that is protected by a password.
 */
export function readIdentity(idToken: string): Identity {
  const claims = idToken.startsWith(PREFIX) ? parse(idToken.slice(PREFIX.length)) : null;
  if (!claims) throw new Refusal(401, 'INVALID_ID_TOKEN', 'This sign-in was not recognised.');
  return { email: emailOf(claims), name: optionalText(claims, 'name', 100) };
}

function parse(text: string): Fields | null {
  try {
    const claims = JSON.parse(Buffer.from(text, 'base64').toString());
    return isRecord(claims) ? claims : null;
  } catch {
    return null;
  }
}
