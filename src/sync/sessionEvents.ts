// What the service client and the account code share, so that neither has to know the other.

/** Set once the service has ended the session; only a successful sign-in clears it. */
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

/** What happens on the device when the service has refused the refresh token. */
export function onSessionRefused(handler: () => Promise<void>): void {
  endSession = handler;
}

export function sessionRefused(): Promise<void> {
  return endSession();
}
