import type {
  NotificationChannel,
  NotificationContent,
  NotificationData,
  NotificationInteraction,
  NotificationPermission,
  ReplyCategory,
} from './notification-types';

export type * from './notification-types';

export const REQUESTS_PERMISSION_AT_SIGN_IN = true;

/** For tests: the contents of the notification drawer, and the badge. */
export const drawer = new Map<string, NotificationContent>();
export let badge = 0;
let lastId = 0;

export function setForegroundNotificationFilter(_shouldShow: (data: NotificationData) => Promise<boolean>) {}

export async function getNotificationPermission(): Promise<NotificationPermission> {
  return 'granted';
}

export async function requestNotificationPermission(): Promise<NotificationPermission> {
  return 'granted';
}

export async function createNotificationChannel(_channel: NotificationChannel): Promise<void> {}

export async function registerReplyCategory(_category: ReplyCategory): Promise<void> {}

export async function showNotification(content: NotificationContent, _channelId?: string): Promise<void> {
  drawer.set(String(++lastId), content);
}

export async function listShownNotifications(): Promise<{ id: string; data: NotificationData }[]> {
  return [...drawer].map(([id, { data }]) => ({ id, data: data ?? {} }));
}

export async function dismissNotification(id: string): Promise<void> {
  drawer.delete(id);
}

export async function setBadge(count: number): Promise<void> {
  badge = count;
}

export function onNotificationReceived(_listener: (data: NotificationData) => void): () => void {
  return () => {};
}

export function onNotificationInteraction(
  _listener: (interaction: NotificationInteraction) => void,
): () => void {
  return () => {};
}

export async function consumeInitialInteraction(): Promise<NotificationInteraction | null> {
  return null;
}

/** Tests pass the interaction to their task directly. */
export const parseTaskInteraction = ({ interaction }: Record<string, unknown>) =>
  (interaction as NotificationInteraction | undefined) ?? null;

export async function getDevicePushToken(): Promise<{ type: string; token: string } | null> {
  return null;
}

export async function getRelayPushToken(_projectId: string): Promise<string> {
  throw new Error('push tokens are not available in tests');
}
