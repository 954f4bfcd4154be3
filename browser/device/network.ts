import type { Network, NetworkState } from '../../src/platform/system';
import { Listeners } from './listeners';

// Without a connection nothing can be reached; with one, only a request can tell.
const readState = (): NetworkState =>
  navigator.onLine ? { connected: true, reachable: null } : { connected: false, reachable: false };

/** The app knows a failed connection by the words that phones use for it; each browser has its own. */
export function nameFailedRequests(): void {
  const request = globalThis.fetch;
  globalThis.fetch = async (...args) => {
    try {
      return await request(...args);
    } catch (error) {
      throw error instanceof TypeError ? new TypeError('Network request failed', { cause: error }) : error;
    }
  };
}

export function createNetwork(): Network {
  nameFailedRequests();
  const changes = new Listeners<NetworkState>();
  for (const event of ['online', 'offline']) addEventListener(event, () => changes.tell(readState()));
  return {
    onChange: (callback) => {
      callback(readState());
      return changes.add(callback);
    },
  };
}
