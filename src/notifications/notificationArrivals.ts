import { isRecord } from '../lib/keyed';
import { device } from '../platform/device';
import type { Subscription } from '../platform/subscription';
import { getState } from '../store/access';
import { onNotificationArrival, refetchNotificationsSince } from './notificationFeed';
import { announceNotification, announcePush, clearNotificationToasts, wasAnnounced } from './notificationToasts';
import type { NotificationItem, PushPayload } from './records';

// Notifications reach the running app by the live channel and as pushes. One that comes both ways is shown once.

function readPush(json: string): PushPayload | null {
  try {
    const push: unknown = JSON.parse(json);
    if (!isRecord(push) || typeof push.id !== 'string') return null;
    const { id, title, body, data } = push;
    if (data !== null && !isRecord(data)) return null;
    return {
      id,
      title: typeof title === 'string' ? title : '',
      body: typeof body === 'string' ? body : '',
      data: data ?? {},
    };
  } catch {
    // The caller logs that the push message could not be read.
    return null;
  }
}

const feedItems = (): NotificationItem[] => getState().notifications?.items ?? [];

/** The notification in the feed that a push is about. An invitation's push may have another id, but names the share. */
function findTold({ id, data }: PushPayload): NotificationItem | undefined {
  const items = feedItems();
  const sameId = items.find((item) => item.id === id);
  if (sameId || data.type !== 'share_invite' || !data.shareId) return sameId;
  return items.find((item) => item.type === 'share_invite' && item.data?.shareId === data.shareId);
}

const saysTheSame = (item: NotificationItem, { title, body }: PushPayload) =>
  item.title === title && item.body === body;

async function notificationArrived(json: string): Promise<void> {
  const push = readPush(json);
  if (!push) {
    console.warn('[notificationArrivals] dropped an unreadable push');
    return;
  }
  const held = findTold(push);
  if (held && saysTheSame(held, push) && (held.id === push.id || !held.readAt)) {
    announceNotification(held);
    return;
  }
  // If the feed cannot be fetched, the push's own text is shown.
  await refetchNotificationsSince().catch(() => {});
  if (!getState().auth?.isAuthenticated) return;
  const fetched = findTold(push);
  if (fetched) announceNotification(fetched);
  else if (!feedItems().some((item) => saysTheSame(item, push) && wasAnnounced(item)))
    announcePush({ ...push, type: typeof push.data.type === 'string' ? push.data.type : '' });
}

/** Shows arriving notifications as toasts; runs while somebody is signed in. */
export function startNotificationArrivals(): Subscription {
  const stopListening = onNotificationArrival(announceNotification);
  const { utils } = device();
  const pushes = utils.onNotificationArrived?.((json) => {
    notificationArrived(json).catch((error) => console.warn('[notificationArrivals] failed', error));
  });
  // Without this call, the device would show the pushes itself.
  if (pushes) void utils.setNotificationArrivalsHandled(true);
  return {
    remove() {
      if (pushes) void utils.setNotificationArrivalsHandled(false);
      pushes?.remove();
      stopListening();
      clearNotificationToasts();
    },
  };
}
