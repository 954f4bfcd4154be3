import { device } from '../platform/device';
import { telemetry } from '../telemetry/telemetry';

let installed = false;

const quietly = (run: () => void) => {
  try {
    run();
  } catch {
    // A failing report must not hide the failure that it reports.
  }
};

/** Reports uncaught errors and promise rejections. The platform still handles them as before. */
export function installScriptErrorHandlers(): void {
  if (installed) return;
  installed = true;
  quietly(() => {
    const previous = device().errors.setGlobalHandler((error, fatal) => {
      quietly(() => telemetry.emitCrash('crash.script.uncaught', error, !!fatal));
      quietly(() => previous(error, fatal));
    });
  });
  quietly(() => {
    device().errors.onUnhandledRejection((reason) => {
      const error = reason instanceof Error ? reason : new Error(String(reason));
      quietly(() => telemetry.emitCrash('crash.script.promise_rejection', error, false));
    });
  });
}
