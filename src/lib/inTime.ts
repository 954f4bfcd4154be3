/** Of the error when an answer has not come in time. */
export const NO_ANSWER = 'NO_ANSWER';
const PATIENCE_SECONDS = 10;

/**
 * A timeout for what the device is asked: some leave a question open for ever. Seconds in which the phone sleeps do not
 * count, since the answer sleeps as well.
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
