// This file stands between the API client and the account code, so that neither has to import the other.

/** Set when a session ends, here or at the service, to stop its requests. Cleared by a sign-in or a failed sign-out. */
let signOutLatched = false;

export function latchSignOut(): void {
  signOutLatched = true;
}

export function isSignOutLatched(): boolean {
  return signOutLatched;
}

export function clearSignOutLatch(): void {
  signOutLatched = false;
}

const tokenListeners = new Set<() => void>();

export function onTokenRefreshed(listener: () => void): () => void {
  tokenListeners.add(listener);
  return () => tokenListeners.delete(listener);
}

export function noteTokenRefreshed(): void {
  for (const listener of [...tokenListeners]) {
    try {
      listener();
    } catch (error) {
      console.warn('[api] token refresh listener threw', error);
    }
  }
}

let endSession: () => Promise<void> = async () => {};

/** Sets what happens on the device when the service refuses the refresh token. */
export function onSessionRefused(handler: () => Promise<void>): void {
  endSession = handler;
}

export function sessionRefused(): Promise<void> {
  return endSession();
}
