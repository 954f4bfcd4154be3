/** What the machine's clock shows, by which a browser is told when a finger moved. */
export const realTime = () => performance.timeOrigin + performance.now();

/**
 * Has a process or a page show a time that is so far ahead of the real one. A page gets this function as text, so it may
 * name nothing outside itself.
 */
export function setClockAhead(ms: number): void {
  const { timeOrigin } = performance;
  const elapsed = performance.now.bind(performance);
  Date.now = () => Math.floor(timeOrigin + elapsed() + ms);
  globalThis.Date = new Proxy(Date, {
    construct: (RealDate, given, called) => Reflect.construct(RealDate, given.length ? given : [Date.now()], called),
  });
}

/** TOLVO_DATE, say 2028-02-29T23:58, is when each file of tests begins; from there time goes on. */
export function beginAtAskedDate(): void {
  const { TOLVO_DATE } = process.env;
  if (!TOLVO_DATE) return;
  const ahead = Math.round(new Date(TOLVO_DATE).getTime() - realTime());
  process.env.TOLVO_CLOCK_AHEAD = String(ahead);
  setClockAhead(ahead);
}
