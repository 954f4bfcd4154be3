import type { ErrorReports } from '../../src/platform/system';

export function createErrorReports(): ErrorReports {
  // Does nothing at first: the browser itself writes errors to its console.
  let handler = (_error: unknown, _fatal: boolean) => {};
  addEventListener('error', ({ error }) => {
    // The browser's own warnings, as about a `ResizeObserver` loop, have no error object and are not reported. No error
    // is fatal, since none ends the page.
    if (error) handler(error, false);
  });
  return {
    setGlobalHandler: (next) => {
      const previous = handler;
      handler = next;
      return previous;
    },
    onUnhandledRejection: (callback) => addEventListener('unhandledrejection', ({ reason }) => callback(reason)),
  };
}
