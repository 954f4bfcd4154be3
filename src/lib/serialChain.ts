export type SerialChain = <Result>(job: () => Promise<Result>) => Promise<Result>;

/** Runs jobs one after another, in the order given. A job that fails rejects for its own caller and stops no other. */
export function serialChain(): SerialChain {
  let tail: Promise<unknown> = Promise.resolve();
  return (job) => {
    const run = tail.then(job);
    tail = run.catch(() => {});
    return run;
  };
}
