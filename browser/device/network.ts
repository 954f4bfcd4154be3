import type { Network, NetworkState } from '../../src/platform/system';
import { Listeners } from './listeners';

// Without a connection nothing can be reached; with one, only a request can tell.
const readState = (): NetworkState =>
  navigator.onLine ? { connected: true, reachable: null } : { connected: false, reachable: false };

/** A line can die without a word. Whoever waited for it would hold up all that is sent after. */
const ANSWER_MS = 60_000;
/** On the slowest line that still carries something. */
const MS_A_BYTE = 0.5;

function sizeOf(body: RequestInit['body']): number {
  if (typeof body === 'string') return body.length;
  return body instanceof Blob ? body.size : 0;
}

/**
 * A request without an answer ends after a while, as on phones, and one that failed is named as there: each browser has its
 * own words for it.
 */
export function requestAsPhonesDo(): void {
  const request = globalThis.fetch;
  globalThis.fetch = async (input, init = {}) => {
    const patience = new AbortController();
    const timer = setTimeout(() => patience.abort(), ANSWER_MS + MS_A_BYTE * sizeOf(init.body));
    const signal = init.signal ? AbortSignal.any([init.signal, patience.signal]) : patience.signal;
    try {
      return await request(input, { ...init, signal });
    } catch (error) {
      if (!(error instanceof TypeError) && !patience.signal.aborted) throw error;
      throw new TypeError('Network request failed', { cause: error });
    } finally {
      clearTimeout(timer);
    }
  };
}

export function createNetwork(): Network {
  requestAsPhonesDo();
  const changes = new Listeners<NetworkState>();
  for (const event of ['online', 'offline']) addEventListener(event, () => changes.tell(readState()));
  return {
    onChange: (callback) => {
      callback(readState());
      return changes.add(callback);
    },
  };
}
