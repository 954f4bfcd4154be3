const MINUTE_MS = 60_000;

/**
 * Calls back now, at the start of each minute, and whenever the page is seen again: timers stand still while it sleeps.
 * A callback compares the clock with what it knows, since minutes can be missing.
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
