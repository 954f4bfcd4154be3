import type { NotificationPermission } from '../../src/platform/utils';

export interface Notice {
  /** A later notice of the same id takes its place. */
  id: string;
  title: string;
  body: string;
  /** Opened by a tap. */
  link: string;
}

const ICON = '/icon-192.png';

export function notificationPermission(): NotificationPermission {
  if (!('Notification' in globalThis)) return 'denied';
  return Notification.permission === 'default' ? 'undetermined' : Notification.permission;
}

export async function requestNotificationPermission(): Promise<boolean> {
  return 'Notification' in globalThis && (await Notification.requestPermission()) === 'granted';
}

/** Shows a notice among the system's when the user allows it, else inside the page. */
export function createNotices(
  showInPage: (notice: Notice) => void,
  openLink: (link: string) => void,
): (notice: Notice) => void {
  return (notice) => {
    if (notificationPermission() !== 'granted') {
      showInPage(notice);
      return;
    }
    const { id, title, body, link } = notice;
    const options = { tag: id, body, icon: ICON, data: { link } };
    try {
      const shown = new Notification(title, options);
      shown.onclick = () => {
        top?.focus();
        shown.close();
        openLink(link);
      };
    } catch {
      // On phones only the service worker may show one; it also answers the tap.
      navigator.serviceWorker.ready
        .then((registration) => registration.showNotification(title, options))
        .catch(() => showInPage(notice));
    }
  };
}
