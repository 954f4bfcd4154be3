/** Dispatched right before the new start. */
export const RESTART = 'tolvo-restart';

/** The user is then on the same day and the same screen as before, with the same draft. */
export function restart(): void {
  dispatchEvent(new Event(RESTART));
  location.reload();
}

export async function startNewestVersion(): Promise<void> {
  const isServed = await fetch('/', { method: 'HEAD', cache: 'no-store' }).then(
    ({ ok }) => ok,
    () => false,
  );
  if (!isServed) return;
  restart();
  // Nothing else is shown until the page has gone.
  await new Promise(() => {});
}
