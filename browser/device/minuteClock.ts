const MINUTE_MS = 60_000;

/**
 * Calls back now, at the start of each minute, and whenever the page becomes visible again, since timers stop while the
 * page sleeps. Minutes can be skipped, so a callback must read the clock itself.
 */
export function eachMinute(callback: () => void): void {
  let timer: ReturnType<typeof setTimeout>;
  const tick = () => {
    clearTimeout(timer);
    timer = setTimeout(tick, MINUTE_MS - (Date.now() % MINUTE_MS));
    callback();
  };
  document.addEventListener('visibilitychange', () => {
    if (document.visibilityState === 'visible') tick();
  });
  tick();
}
