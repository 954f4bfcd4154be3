import type { ErrorReports } from '../../src/platform/system';

export function createErrorReports(): ErrorReports {
  // The browser has written the error to its console already.
  let handler = (_error: unknown, _fatal: boolean) => {};
  addEventListener('error', ({ error }) => {
    // The browser's own remarks, as on a `ResizeObserver` loop, come without an error. None ends the page.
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
