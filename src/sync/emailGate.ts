import type { RootState } from '../store/state';

/** The service's refusal code for accounts whose email address has not been confirmed. */
const EMAIL_NOT_VERIFIED = 'EMAIL_NOT_VERIFIED';
export const EMAIL_RECHECK_MS = 30_000;

let gated = false;
const refusalListeners = new Set<() => void>();

export function selectEmailGated(state: Partial<RootState>): boolean {
  return state.auth?.isAuthenticated === true && state.auth.user?.emailVerificationRequired === true;
}

/** Updates the flag behind `isEmailGated`, for code that has no access to the state. */
export function followEmailGate(state: Partial<RootState>): void {
  gated = selectEmailGated(state);
}

export function isEmailGated(): boolean {
  return gated;
}

export function isEmailGateRefusal(error: unknown): boolean {
  const { status, code } = (error ?? {}) as { status?: unknown; code?: unknown };
  return status === 403 && code === EMAIL_NOT_VERIFIED;
}

export function onEmailGateRefusal(listener: () => void): () => void {
  refusalListeners.add(listener);
  return () => refusalListeners.delete(listener);
}

export function noteEmailGateRefusal(): void {
  for (const listener of [...refusalListeners]) {
    try {
      listener();
    } catch (error) {
      console.warn('[emailGate] refusal listener threw', error);
    }
  }
}
