const MINUTE_MS = 60_000;

/**
 * Calls back now, at the start of each minute, and whenever the page becomes visible again, as timers stop while it
 * sleeps. Minutes can be missing, so a callback has to compare the clock with what it knows.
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
