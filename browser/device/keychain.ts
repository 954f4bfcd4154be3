import type { Keychain } from '../../src/platform/system';
import { onceDone } from './onceDone';

// The entries are stored encrypted. Their key is one that the browser uses but never gives out, so nothing that can
// be copied from the profile's files by script reads them.

const DATABASE = 'tolvo-keychain';
const KEYS = 'keys';
const ENTRIES = 'entries';
const ONLY_KEY = 'key';
const NONCE_BYTES = 12;

interface SealedEntry {
  nonce: Uint8Array<ArrayBuffer>;
  sealed: ArrayBuffer;
}

const answer = <Result>(request: IDBRequest<Result>) =>
  new Promise<Result>((resolve, reject) => {
    request.onsuccess = () => resolve(request.result);
    request.onerror = () => reject(request.error);
  });

function openDatabase(): Promise<IDBDatabase> {
  const opening = indexedDB.open(DATABASE, 1);
  opening.onupgradeneeded = () => {
    opening.result.createObjectStore(KEYS);
    opening.result.createObjectStore(ENTRIES);
  };
  return answer(opening);
}

/** Resolves when the change is on disk: a token that the service has replaced must never come back. */
async function change(
  database: IDBDatabase,
  storeName: string,
  work: (store: IDBObjectStore) => IDBRequest,
): Promise<void> {
  const transaction = database.transaction(storeName, 'readwrite', { durability: 'strict' });
  const done = new Promise<void>((resolve, reject) => {
    transaction.oncomplete = () => resolve();
    transaction.onabort = () => reject(transaction.error);
  });
  work(transaction.objectStore(storeName));
  transaction.commit();
  await done;
}

async function open(): Promise<{ database: IDBDatabase; key: CryptoKey }> {
  const database = await openDatabase();
  const stored: CryptoKey | undefined = await answer(database.transaction(KEYS).objectStore(KEYS).get(ONLY_KEY));
  if (stored) return { database, key: stored };
  const key = await crypto.subtle.generateKey({ name: 'AES-GCM', length: 256 }, false, ['encrypt', 'decrypt']);
  await change(database, KEYS, (keys) => keys.put(key, ONLY_KEY));
  return { database, key };
}

export function createKeychain(): Keychain {
  const ready = onceDone(open);
  // The name belongs to what is sealed, so that entries cannot stand in for each other.
  const cipher = (name: string, nonce: BufferSource) => ({
    name: 'AES-GCM',
    iv: nonce,
    additionalData: new TextEncoder().encode(name),
  });

  return {
    get: async (name) => {
      const { database, key } = await ready();
      const entry: SealedEntry | undefined = await answer(database.transaction(ENTRIES).objectStore(ENTRIES).get(name));
      if (!entry) return null;
      try {
        return new TextDecoder().decode(await crypto.subtle.decrypt(cipher(name, entry.nonce), key, entry.sealed));
      } catch (error) {
        console.warn('[keychain] an entry cannot be read', error);
        return null;
      }
    },
    set: async (name, value) => {
      const { database, key } = await ready();
      const nonce = crypto.getRandomValues(new Uint8Array(NONCE_BYTES));
      const sealed = await crypto.subtle.encrypt(cipher(name, nonce), key, new TextEncoder().encode(value));
      await change(database, ENTRIES, (entries) => entries.put({ nonce, sealed } satisfies SealedEntry, name));
    },
    reset: async (name) => {
      const { database } = await ready();
      await change(database, ENTRIES, (entries) => entries.delete(name));
    },
  };
}
