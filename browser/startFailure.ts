import { showLaunchMessage } from './launchScreen';
import { pageTexts } from './pageTexts';
import { loadAgain } from './restart';

type Cause = 'failed' | 'notLoaded' | 'noData' | 'notOpened' | 'insecure' | 'lockedDown';

class StartFailure extends Error {
  constructor(
    readonly reason: Cause,
    cause: unknown,
  ) {
    super(reason, { cause });
  }
}

/** When this part of the start fails, `reason` decides what the user is told. */
export function because<T>(reason: Cause, part: Promise<T>): Promise<T> {
  return part.catch((cause) => {
    throw cause instanceof StartFailure ? cause : new StartFailure(reason, cause);
  });
}

/** Loads a part of the app's code. Tries twice, since the service worker may have just been stopped. */
export const codeOf = <T>(load: () => Promise<T>): Promise<T> => because('notLoaded', load().catch(load));

/** Tells the user, in the page's language, why the app cannot start and what to do. */
export function showStartFailure(error: unknown): void {
  console.error('the page cannot start', error);
  let reason: Cause = error instanceof StartFailure ? error.reason : 'failed';
  // Outside secure contexts browsers offer neither locks nor private files.
  if (!isSecureContext) reason = 'insecure';
  else if (!globalThis.WebAssembly) reason = 'lockedDown';
  showLaunchMessage(pageTexts.failedTitle, pageTexts[reason], pageTexts.retry, loadAgain);
}
