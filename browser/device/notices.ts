import type { NotificationPermission } from '../../src/platform/utils';

export interface Notice {
  /** A later notice of the same id takes its place. */
  id: string;
  title: string;
  body: string;
  /** Opened by a tap. */
  link: string;
}

/** One place where notices appear. */
export interface NoticeBoard {
  show(notice: Notice): void;
  withdraw(id: string): void;
}

const ICON = '/icon-192.png';

export function notificationPermission(): NotificationPermission {
  if (!('Notification' in globalThis)) return 'denied';
  return Notification.permission === 'default' ? 'undetermined' : Notification.permission;
}

export async function requestNotificationPermission(): Promise<boolean> {
  return 'Notification' in globalThis && (await Notification.requestPermission()) === 'granted';
}

/** Shows notices among the system's when the user allows it, else inside the page. */
export function createNotices(page: NoticeBoard, openLink: (link: string) => void): NoticeBoard {
  const shown = new Map<string, Notification>();

  const showInSystem = ({ id, title, body, link }: Notice): void => {
    const options = { tag: id, body, icon: ICON, data: { link } };
    try {
      const notification = new Notification(title, options);
      shown.set(id, notification);
      notification.onclick = () => {
        top?.focus();
        notification.close();
        openLink(link);
      };
    } catch {
      // On phones only the service worker may show one; it also answers the tap.
      navigator.serviceWorker.ready
        .then((registration) => registration.showNotification(title, options))
        .catch(() => page.show({ id, title, body, link }));
    }
  };

  const withdrawFromWorker = async (id: string): Promise<void> => {
    const registration = await navigator.serviceWorker?.getRegistration();
    for (const notification of (await registration?.getNotifications({ tag: id })) ?? []) notification.close();
  };

  return {
    show: (notice) => (notificationPermission() === 'granted' ? showInSystem(notice) : page.show(notice)),
    withdraw: (id) => {
      page.withdraw(id);
      shown.get(id)?.close();
      shown.delete(id);
      // Where the system knows no such notices, there is none to take back.
      withdrawFromWorker(id).catch(() => {});
    },
  };
}
