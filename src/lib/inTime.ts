/** The `code` of the error with which `inTime` rejects when the device has not answered in time. */
export const NO_ANSWER = 'NO_ANSWER';
const PATIENCE_SECONDS = 10;

/**
 * Adds a timeout to a request to the device, since some devices never answer. Time during which the phone sleeps does
 * not count, because the answer is delayed as well.
 */
export function inTime<Answer>(asked: Promise<Answer>, seconds = PATIENCE_SECONDS): Promise<Answer> {
  return new Promise((resolve, reject) => {
    let passed = 0;
    const clock = setInterval(() => {
      if (++passed < seconds) return;
      clearInterval(clock);
      reject(Object.assign(new Error('The device does not answer'), { code: NO_ANSWER }));
    }, 1000);
    asked.then(resolve, reject).finally(() => clearInterval(clock));
  });
}
