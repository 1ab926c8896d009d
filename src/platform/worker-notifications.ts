/**
 * Mobile browsers only show notifications from a service worker. They outlive the page, and the next page
 * finds them here.
 */
import type { NotificationData } from './notification-types';

interface WorkerNotification {
  id: string;
  data: NotificationData;
}

const findWorker = async () => navigator.serviceWorker?.getRegistration();

const listShown = async (filter?: GetNotificationOptions): Promise<Notification[]> =>
  (await (await findWorker())?.getNotifications?.(filter)) ?? [];

export async function showByWorker(title: string, options: NotificationOptions): Promise<void> {
  await (await findWorker())?.showNotification(title, options);
}

export const listShownByWorker = async (): Promise<WorkerNotification[]> =>
  (await listShown()).map(({ tag, data }) => ({ id: tag, data: data ?? {} }));

export async function closeShownByWorker(id: string): Promise<void> {
  for (const notification of await listShown({ tag: id })) notification.close();
}

/** If no page is open, the service worker opens one at the chat. */
export function onWorkerNotificationPress(listener: (pressed: WorkerNotification) => void) {
  navigator.serviceWorker?.addEventListener('message', ({ data }: MessageEvent) => {
    if (data?.pressed) listener(data.pressed);
  });
}
