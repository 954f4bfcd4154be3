// The service worker sends the link of a tapped notification only once, possibly before the app can open it.

let waiting: string | null = null;
let open: ((link: string) => void) | null = null;

/** To be called by the page's first script: the browser queues the worker's messages until that has run. */
export function hearNotificationTaps(): void {
  navigator.serviceWorker?.addEventListener('message', ({ data }) => {
    if (typeof data?.link !== 'string') return;
    if (open) open(data.link);
    else waiting = data.link;
  });
}

/** Returns the link of a notification that was tapped before the app could open it. Later links go to `follow`. */
export function takeNotificationTaps(follow: (link: string) => void): string | null {
  const link = waiting;
  waiting = null;
  open = follow;
  return link;
}
