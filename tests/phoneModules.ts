import { vi } from 'vitest';

/**
 * The app's modules hold one phone, so each of several gets its own. Its clock is so many milliseconds ahead. Imported once,
 * they can play one phone after the other.
 */
export async function phoneModules(ahead: number) {
  vi.resetModules();
  vi.doMock('../src/lib/dates', async (importOriginal) => ({
    ...(await importOriginal<typeof import('../src/lib/dates')>()),
    getCurrentDateTimeString: () => new Date(Date.now() + ahead).toISOString(),
  }));
  return {
    ...(await import('./syncedPhone')),
    ...(await import('../src/sharing/sharesApi')),
    ...(await import('../src/sharing/userSearch')),
    ...(await import('../src/sharing/inviteAnswers')),
    ...(await import('../src/sharing/sharingState')),
    ...(await import('../src/app/configureStore')),
  };
}

export type PhoneModules = Awaited<ReturnType<typeof phoneModules>>;
