import * as Notifications from 'expo-notifications';
import { parseJson } from '@/tools/parse-json';
import type {
  NotificationAnswer,
  NotificationChannel,
  NotificationContent,
  NotificationData,
  NotificationPermission,
  ReplyCategory,
} from './notification-types';

export type * from './notification-types';

/** A phone may ask as soon as somebody signs in. */
export const ASKS_AT_SIGN_IN = true;

/** Decides, for each notification that arrives while the app is in front, whether it is shown. */
export function setForegroundRule(mayShow: (data: NotificationData) => Promise<boolean>) {
  Notifications.setNotificationHandler({
    handleNotification: async ({ request }) => {
      const shown = await mayShow(request.content.data ?? {});
      return {
        shouldShowBanner: shown,
        shouldShowList: shown,
        shouldPlaySound: shown,
        shouldSetBadge: false,
      };
    },
  });
}

/** A phone has only one page. */
export function leaveMessagesToOthers() {}

export async function getNotificationPermission(): Promise<NotificationPermission> {
  return (await Notifications.getPermissionsAsync()).status as NotificationPermission;
}

export async function requestNotificationPermission(): Promise<NotificationPermission> {
  return (await Notifications.requestPermissionsAsync()).status as NotificationPermission;
}

export async function createChannel({ id, name, vibration }: NotificationChannel): Promise<void> {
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

export async function listPresented(): Promise<{ id: string; data: NotificationData }[]> {
  const presented = await Notifications.getPresentedNotificationsAsync();
  return presented.map(({ request }) => ({ id: request.identifier, data: request.content.data ?? {} }));
}

export function dismissNotification(id: string): Promise<void> {
  return Notifications.dismissNotificationAsync(id);
}

/** With 0 the package takes away all notifications: while there are any, the old number stays. */
export async function setBadge(count: number): Promise<void> {
  const mayClear = count > 0 || (await Notifications.getPresentedNotificationsAsync()).length === 0;
  if (mayClear) await Notifications.setBadgeCountAsync(count);
}

export function onNotificationReceived(listener: (data: NotificationData) => void): () => void {
  const subscription = Notifications.addNotificationReceivedListener(({ request }) =>
    listener(request.content.data ?? {}),
  );
  return () => subscription.remove();
}

export function onNotificationAnswer(listener: (answer: NotificationAnswer) => void): () => void {
  const subscription = Notifications.addNotificationResponseReceivedListener((response) =>
    listener(toAnswer(response)),
  );
  return () => subscription.remove();
}

/** The tap that started the app, given once. */
export async function takeInitialAnswer(): Promise<NotificationAnswer | null> {
  const response = await Notifications.getLastNotificationResponseAsync();
  if (!response) return null;
  await Notifications.clearLastNotificationResponseAsync().catch(() => {}); // it is still to be acted upon
  return toAnswer(response);
}

/** What was pressed while the app was closed, as the background task gets it. Null for any other news. */
export function answerOfTask(task: Record<string, unknown>): NotificationAnswer | null {
  if (typeof task.actionIdentifier !== 'string') return null;
  const response = task as unknown as Notifications.NotificationResponse;
  const { dataString } = response.notification.request.content as { dataString?: string };
  const data = parseJson(dataString) as NotificationData | null;
  return { ...toAnswer(response), ...(data && { data }) };
}

function toAnswer(response: Notifications.NotificationResponse): NotificationAnswer {
  const { request } = response.notification;
  const tapped = response.actionIdentifier === Notifications.DEFAULT_ACTION_IDENTIFIER;
  return {
    notificationId: request.identifier,
    action: tapped ? null : response.actionIdentifier,
    text: response.userText ?? null,
    data: request.content.data ?? {},
  };
}

/** The token of the device's own push service. */
export async function getDevicePushToken(): Promise<{ type: string; token: string } | null> {
  const { type, data } = await Notifications.getDevicePushTokenAsync();
  return typeof data === 'string' ? { type, token: data } : null;
}

/** The token of the relay service that forwards to the device's own. */
export async function getRelayPushToken(projectId: string): Promise<string> {
  return (await Notifications.getExpoPushTokenAsync({ projectId })).data;
}
