declare const self: ServiceWorkerGlobalScope;

/** Brings the app to the front, or starts it, with the link of the notification that was tapped. */
export async function openNotification(notification: Notification): Promise<void> {
  notification.close();
  const { link } = notification.data as { link: string };
  const pages = await self.clients.matchAll({ type: 'window', includeUncontrolled: true });
  for (const page of pages) page.postMessage({ link });
  const front = pages.find(({ frameType }) => frameType !== 'nested');
  if (front) await front.focus();
  else await self.clients.openWindow(`/#link=${encodeURIComponent(link)}`);
}
