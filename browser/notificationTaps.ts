// The service worker tells the page once where a tapped notification leads, and may do so at any moment of the page's start.

let waiting: string | null = null;
let open: ((link: string) => void) | null = null;

/** To be called by the page's first script: what the worker says before that, the browser keeps for it. */
export function hearNotificationTaps(): void {
  navigator.serviceWorker?.addEventListener('message', ({ data }) => {
    if (typeof data?.link !== 'string') return;
    if (open) open(data.link);
    else waiting = data.link;
  });
}

/** Gives the link of a tap that came before anybody could follow it. Those of later taps go to `follow`. */
export function takeNotificationTaps(follow: (link: string) => void): string | null {
  const link = waiting;
  waiting = null;
  open = follow;
  return link;
}
