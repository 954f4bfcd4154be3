export type SerialChain = <Result>(job: () => Promise<Result>) => Promise<Result>;

/** Jobs that run one after another, in the order given. One that fails tells its own caller and stops no other. */
export function serialChain(): SerialChain {
  let tail: Promise<unknown> = Promise.resolve();
  return (job) => {
    const run = tail.then(job);
    tail = run.catch(() => {});
    return run;
  };
}
