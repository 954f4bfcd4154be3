import { showLaunchMessage } from './launchScreen';
import { loadAgain } from './loadAgain';
import { pageTexts } from './pageTexts';

type Cause = 'failed' | 'notLoaded' | 'noData' | 'notOpened' | 'insecure' | 'lockedDown';

class StartFailure extends Error {
  constructor(
    readonly reason: Cause,
    cause: unknown,
  ) {
    super(reason, { cause });
  }
}

/** Names what it means for the user when this part of the start fails. */
export function because<T>(reason: Cause, part: Promise<T>): Promise<T> {
  return part.catch((cause) => {
    throw cause instanceof StartFailure ? cause : new StartFailure(reason, cause);
  });
}

/** A part of the app's code. What is lost on its way, as when the worker that hands it out has just ended, is asked for again. */
export const codeOf = <T>(load: () => Promise<T>): Promise<T> => because('notLoaded', load().catch(load));

/** A start that ends early says in the page's language why, and what to do. */
export function showStartFailure(error: unknown): void {
  console.error('the page cannot start', error);
  let reason: Cause = error instanceof StartFailure ? error.reason : 'failed';
  // Elsewhere browsers offer neither locks nor private files.
  if (!isSecureContext) reason = 'insecure';
  else if (!globalThis.WebAssembly) reason = 'lockedDown';
  showLaunchMessage(pageTexts.failedTitle, pageTexts[reason], pageTexts.retry, loadAgain);
}
