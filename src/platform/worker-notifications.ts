import type { NotificationData } from './notification-types';

/**
 * Browsers of phones show notifications of a service worker only. These outlive the page that has shown them: the next
 * one finds them here.
 */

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

/** Without a page there is nobody to tell: the worker opens one at the chat. */
export function onWorkerNotificationPress(listener: (pressed: WorkerNotification) => void) {
  navigator.serviceWorker?.addEventListener('message', ({ data }: MessageEvent) => {
    if (data?.pressed) listener(data.pressed);
  });
}
