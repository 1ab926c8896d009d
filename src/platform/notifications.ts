import * as Notifications from 'expo-notifications';
import { parseJson } from '@/tools/parse-json';
import type {
  NotificationChannel,
  NotificationContent,
  NotificationData,
  NotificationInteraction,
  NotificationPermission,
  ReplyCategory,
} from './notification-types';

export type * from './notification-types';

/** Phones may ask for the permission right after sign-in. */
export const REQUESTS_PERMISSION_AT_SIGN_IN = true;

/** Sets the function that decides whether a notification is shown while the app is in the foreground. */
export function setForegroundNotificationFilter(shouldShow: (data: NotificationData) => Promise<boolean>) {
  Notifications.setNotificationHandler({
    handleNotification: async ({ request }) => {
      const isShown = await shouldShow(request.content.data ?? {});
      return {
        shouldShowBanner: isShown,
        shouldShowList: isShown,
        shouldPlaySound: isShown,
        shouldSetBadge: false,
      };
    },
  });
}

/** Phones have only one page. */
export function letOtherTabsNotify() {}

export async function getNotificationPermission(): Promise<NotificationPermission> {
  return (await Notifications.getPermissionsAsync()).status as NotificationPermission;
}

export async function requestNotificationPermission(): Promise<NotificationPermission> {
  return (await Notifications.requestPermissionsAsync()).status as NotificationPermission;
}

export async function createNotificationChannel({ id, name, vibration }: NotificationChannel): Promise<void> {
  await Notifications.setNotificationChannelAsync(id, {
    name,
    importance: Notifications.AndroidImportance.HIGH,
    vibrationPattern: vibration,
  });
}

export async function registerReplyCategory(category: ReplyCategory): Promise<void> {
  await Notifications.setNotificationCategoryAsync(category.id, [
    {
      identifier: category.action,
      buttonTitle: category.buttonTitle,
      textInput: { submitButtonTitle: category.submitTitle, placeholder: category.placeholder },
      options: { opensAppToForeground: false },
    },
  ]);
}

export async function showNotification(content: NotificationContent, channelId?: string): Promise<void> {
  await Notifications.scheduleNotificationAsync({
    content: {
      title: content.title,
      body: content.body,
      data: content.data,
      categoryIdentifier: content.category,
      sound: 'default',
    },
    trigger: channelId ? { channelId } : null,
  });
}

export async function listShownNotifications(): Promise<{ id: string; data: NotificationData }[]> {
  const presented = await Notifications.getPresentedNotificationsAsync();
  return presented.map(({ request }) => ({ id: request.identifier, data: request.content.data ?? {} }));
}

export function dismissNotification(id: string): Promise<void> {
  return Notifications.dismissNotificationAsync(id);
}

/** Setting the badge to 0 would dismiss all notifications, so the old number stays while there are any. */
export async function setBadge(count: number): Promise<void> {
  const keepsNotifications = count > 0 || (await Notifications.getPresentedNotificationsAsync()).length === 0;
  if (keepsNotifications) await Notifications.setBadgeCountAsync(count);
}

export function onNotificationReceived(listener: (data: NotificationData) => void): () => void {
  const subscription = Notifications.addNotificationReceivedListener(({ request }) =>
    listener(request.content.data ?? {}),
  );
  return () => subscription.remove();
}

export function onNotificationInteraction(
  listener: (interaction: NotificationInteraction) => void,
): () => void {
  const subscription = Notifications.addNotificationResponseReceivedListener((response) =>
    listener(toInteraction(response)),
  );
  return () => subscription.remove();
}

/** Returns the tap that started the app, only once. */
export async function consumeInitialInteraction(): Promise<NotificationInteraction | null> {
  const response = await Notifications.getLastNotificationResponseAsync();
  if (!response) return null;
  await Notifications.clearLastNotificationResponseAsync().catch(() => {}); // the tap still has to be handled
  return toInteraction(response);
}

/** Returns the action tapped while the app was closed, from the task's data. Null for other events. */
export function parseTaskInteraction(task: Record<string, unknown>): NotificationInteraction | null {
  if (typeof task.actionIdentifier !== 'string') return null;
  const response = task as unknown as Notifications.NotificationResponse;
  const { dataString } = response.notification.request.content as { dataString?: string };
  const data = parseJson(dataString) as NotificationData | null;
  return { ...toInteraction(response), ...(data && { data }) };
}

function toInteraction(response: Notifications.NotificationResponse): NotificationInteraction {
  const { request } = response.notification;
  const isTapOnNotification = response.actionIdentifier === Notifications.DEFAULT_ACTION_IDENTIFIER;
  return {
    notificationId: request.identifier,
    action: isTapOnNotification ? null : response.actionIdentifier,
    text: response.userText ?? null,
    data: request.content.data ?? {},
  };
}

/** Returns the token of the device's own push service. */
export async function getDevicePushToken(): Promise<{ type: string; token: string } | null> {
  const { type, data } = await Notifications.getDevicePushTokenAsync();
  return typeof data === 'string' ? { type, token: data } : null;
}

/** Returns the token of the relay service that forwards to the device's own. */
export async function getRelayPushToken(projectId: string): Promise<string> {
  return (await Notifications.getExpoPushTokenAsync({ projectId })).data;
}
