import { createSignInCheck, getActiveAccountScope } from '@/core/account-scope';
import { isDecoyMode, onDecoyModeChange } from '@/core/current-account';
import { previewOf } from '@/model/graphemes';
import { stripMarkup } from '@/model/markup';
import { getAppState, onAppStateChange } from '@/platform/app-state';
import { appVersion } from '@/platform/device-info';
import {
  consumeInitialInteraction,
  createNotificationChannel,
  dismissNotification,
  getDevicePushToken,
  getNotificationPermission,
  getRelayPushToken,
  listShownNotifications,
  type NotificationData,
  type NotificationInteraction,
  onNotificationInteraction,
  onNotificationReceived,
  parseTaskInteraction,
  REQUESTS_PERMISSION_AT_SIGN_IN,
  registerReplyCategory,
  requestNotificationPermission,
  setBadge,
  setForegroundNotificationFilter,
  showNotification,
} from '@/platform/notifications';
import { settings } from '@/settings';
import { listLocalConversationIds } from '@/storage/conversations';
import { getAccountDb } from '@/storage/local-db';
import { readStoredMessages, type StoredMessage } from '@/storage/messages';
import { createDevLogger } from '@/tools/dev-logger';
import { AUTH, AUTH_IN_DECOY_MODE, apiClient } from './api-client';
import { apiPath } from './api-path';
import * as nativePush from './native-push';
import type { Subscription } from './native-push-module-type';
import { retryRequest } from './retries';

const log = createDevLogger('notifications');

export const MESSAGE_CATEGORY_ID = 'new_message';
export const QUICK_REPLY_ACTION_ID = 'quick_reply';
/** Where the native module stores its key. Only read it through `getPushPayloadKey`. */
export const PUSH_KEY_STORE_NAME = 'kp_push_payload_key';

const DATA_TYPE = 'new_message';
const CHANNEL_ID = 'messages_v1';
const FOREGROUND_RETRY_MS = 400;
const FOREGROUND_RETRIES = 3;

// --- Push tokens

function sendPushToken(deviceId: string, body: object): Promise<void> {
  return retryRequest(() =>
    apiClient.post(apiPath`/devices/${deviceId}/push-token`, body, AUTH_IN_DECOY_MODE),
  );
}

async function registerRelayToken(deviceId: string): Promise<void> {
  const { pushProjectId } = settings;
  if (!pushProjectId && !REQUESTS_PERMISSION_AT_SIGN_IN) return;
  const isPermitted =
    (await getNotificationPermission()) === 'granted' ||
    (await requestNotificationPermission()) === 'granted';
  if (!isPermitted) return;
  await ensureChannel();
  if (!pushProjectId) return; // then the app only shows notifications for what it receives itself
  const token = await getRelayPushToken(pushProjectId);
  await sendPushToken(deviceId, { token, platform: 'android', appBuild: appVersion || undefined });
}

export async function registerFcmToken(deviceId: string): Promise<void> {
  try {
    const device = await getDevicePushToken();
    if (!device?.token) return;
    await sendPushToken(deviceId, {
      token: device.token,
      provider: 'FCM',
      platform: 'android',
      appBuild: appVersion || undefined,
      nativeNotifications: nativePush.isNativeMessagePushAvailable,
      payloadKey: nativePush.getPushPayloadKey() || undefined,
    });
  } catch (error) {
    log('registering the FCM token failed', { error: String(error) });
  }
}

export async function registerHmsToken(deviceId: string): Promise<void> {
  try {
    const token = await nativePush.getHmsPushToken();
    if (!token) return;
    await sendPushToken(deviceId, {
      token,
      provider: 'HMS',
      platform: 'android',
      appBuild: appVersion || undefined,
      nativeNotifications: true,
      payloadKey: nativePush.getPushPayloadKey() || undefined,
    });
  } catch (error) {
    log('registering the HMS token failed', { error: String(error) });
  }
}

/** This platform has no separate push service for calls. */
export async function registerVoipToken(_deviceId: string): Promise<void> {}

/** A provider that fails is tried again after the next device registration. */
export async function registerPushToken(deviceId: string): Promise<void> {
  try {
    await registerRelayToken(deviceId);
  } catch (error) {
    log('registering the relay token failed', { error: String(error) });
  }
  await Promise.all([registerFcmToken(deviceId), registerHmsToken(deviceId), registerVoipToken(deviceId)]);
}

export async function unregisterPushToken(deviceId: string, signal?: AbortSignal): Promise<void> {
  try {
    await apiClient.delete(apiPath`/devices/${deviceId}/push-token`, { ...AUTH_IN_DECOY_MODE, signal });
  } catch (error) {
    log('unregistering the push token failed', { error: String(error) });
  }
}

export async function getPushPayloadKey(): Promise<string | null> {
  return nativePush.getPushPayloadKey();
}

// --- Channel and reply action

let isChannelCreated = false;
let categoryRegistration: Promise<void> | null = null;

async function ensureChannel(): Promise<void> {
  if (isChannelCreated) return;
  await createNotificationChannel({ id: CHANNEL_ID, name: 'Сообщения', vibration: [0, 250, 250, 250] });
  isChannelCreated = true;
}

function ensureMessageCategory(): Promise<void> {
  categoryRegistration ??= registerReplyCategory({
    id: MESSAGE_CATEGORY_ID,
    action: QUICK_REPLY_ACTION_ID,
    buttonTitle: 'Ответить',
    placeholder: 'Сообщение',
    submitTitle: 'Отправить',
  }).catch((error) => {
    categoryRegistration = null;
    throw error;
  });
  return categoryRegistration;
}

// --- Showing and removing

export interface NewMessageNotification {
  title: string;
  /** The preview, which may contain markup. */
  body: string;
  /** Without a chat, there is nothing to open and no one to reply to. */
  conversationId?: string;
  messageId?: string;
  conversationType?: 'DIRECT' | 'GROUP';
  senderId?: string;
  senderName?: string;
  groupTitle?: string | null;
  avatarUrl?: string | null;
}

/** Shows a notification, except behind the decoy PIN, where it would reveal the real chats. */
async function notify(kind: string, show: () => Promise<void>): Promise<void> {
  if (isDecoyMode()) return;
  try {
    await show();
  } catch (error) {
    log(`the notification of a ${kind} failed`, { error: String(error) });
  }
  await clearNotificationsInDecoyMode();
}

export const notifyNewMessage = (notification: NewMessageNotification): Promise<void> =>
  notify('message', () => showMessage(notification));

async function showMessage(notification: NewMessageNotification): Promise<void> {
  const { title, conversationId, messageId, avatarUrl } = notification;
  const body = previewOf(stripMarkup(notification.body));
  if (nativePush.isNativeMessagePushAvailable && conversationId) {
    try {
      await nativePush.presentLocalMessage({
        type: DATA_TYPE,
        conversationId,
        messageId,
        conversationType: notification.conversationType ?? 'DIRECT',
        senderId: notification.senderId,
        senderName: notification.senderName ?? title,
        groupTitle: notification.groupTitle,
        title,
        body,
        avatarUrl,
        canReply: '1',
        sentAt: Date.now(),
      });
      return;
    } catch (error) {
      log('the native notification failed', { error: String(error) });
    }
  }
  await ensureChannel();
  await ensureMessageCategory();
  const chatOptions = conversationId && {
    data: { type: DATA_TYPE, conversationId, messageId, ...(avatarUrl ? { avatarUrl } : {}) },
    category: MESSAGE_CATEGORY_ID,
  };
  await showNotification({ title, body, ...chatOptions }, CHANNEL_ID);
}

export const notifyQuickReplyFailed = (conversationId: string, text: string): Promise<void> =>
  notify('reply', async () => {
    await ensureChannel();
    const data = { type: DATA_TYPE, conversationId };
    await showNotification({ title: 'Сообщение не отправлено', body: text, data }, CHANNEL_ID);
  });

/** For a call that rings while the user is not looking at the app. */
export const notifyIncomingCall = (callId: string, title: string, body: string): Promise<void> =>
  notify('call', async () => {
    await ensureChannel();
    await showNotification({ title, body, data: { callId } }, CHANNEL_ID);
  });

export async function dismissCallNotification(callId: string): Promise<void> {
  const presented = await listShownNotifications().catch(() => []);
  for (const { id, data } of presented) if (data.callId === callId) await dismissNotification(id);
}

export async function hasPresentedNotificationForMessage(
  conversationId: string,
  messageId: string,
): Promise<boolean> {
  if (nativePush.hasPresentedMessage(conversationId, messageId)) return true;
  const presented = await listShownNotifications().catch(() => []);
  return presented.some(({ data }) => data.conversationId === conversationId && data.messageId === messageId);
}

export async function dismissNotificationsForConversation(conversationId: string): Promise<void> {
  try {
    nativePush.dismissConversation(conversationId);
    const presented = await listShownNotifications();
    const chatNotifications = presented.filter(({ data }) => data.conversationId === conversationId);
    await Promise.all(chatNotifications.map(({ id }) => dismissNotification(id)));
  } catch (error) {
    log('removing notifications failed', { error: String(error) });
  }
}

/** Leaves notifications shown by the native module, which can only dismiss those of a whole chat. */
export async function dismissNotificationsForMessages(messageIds: string[]): Promise<void> {
  const presented = await listShownNotifications().catch(() => []);
  const messageNotifications = presented.filter(({ data }) => messageIds.includes(data.messageId as string));
  await Promise.all(messageNotifications.map(({ id }) => dismissNotification(id)));
}

/** Dismisses notifications of messages that match, according to what this device has stored. */
export async function dismissNotificationsWhere(matches: (message: StoredMessage) => boolean): Promise<void> {
  const presented = await listShownNotifications().catch(() => []);
  const ids = presented.flatMap(({ data }) => (typeof data.messageId === 'string' ? data.messageId : []));
  const matching = [...(await readStoredMessages(ids)).values()].filter(matches);
  if (matching.length > 0) await dismissNotificationsForMessages(matching.map(({ messageId }) => messageId));
}

/** Also clears the badge. `pushedChatIds` may contain new chats that are known only from a push. */
export async function clearNotifications(pushedChatIds: string[] = []): Promise<void> {
  try {
    pushedChatIds.forEach(nativePush.dismissConversation);
    const presented = await listShownNotifications();
    await Promise.all(presented.map(({ id }) => dismissNotification(id)));
    if (nativePush.isNativeMessagePushAvailable && getActiveAccountScope()) {
      (await listLocalConversationIds(getAccountDb())).forEach(nativePush.dismissConversation);
    }
  } catch (error) {
    log('removing all notifications failed', { error: String(error) });
  }
  await syncBadgeCount(0); // must be last: phones keep the number while there are notifications
}

/** The phone may have shown notifications on its own, or been about to when the decoy PIN was entered. */
export async function clearNotificationsInDecoyMode(pushedChatIds?: string[]): Promise<void> {
  if (isDecoyMode()) await clearNotifications(pushedChatIds);
}

export function prefetchNotificationAvatar(url: string | null) {
  if (url) nativePush.prefetchAvatar(url).catch(() => {}); // it is loaded again when needed
}

// --- Foreground state and visible chat

let activeConversationId: string | null = null;

export function setActiveConversation(conversationId: string | null) {
  activeConversationId = conversationId;
  nativePush.setActiveConversation(conversationId);
}

function reportForeground(retries = 0) {
  const isActive = getAppState() === 'active';
  const accepted = nativePush.setAppForeground(isActive);
  if (!isActive) return;
  if (accepted) {
    if (activeConversationId) void dismissNotificationsForConversation(activeConversationId);
  } else if (retries < FOREGROUND_RETRIES) {
    setTimeout(() => reportForeground(retries + 1), FOREGROUND_RETRY_MS * (retries + 1));
  }
}

// --- Taps and actions

export interface NotificationResponse {
  data: NotificationData;
  /** "tap" or the name of the action. */
  actionIdentifier: string;
  userText: string | null;
  notificationId: string;
}

export interface PushOpenTarget {
  conversationId: string;
  messageId?: string;
}

function toResponse({ data, action, text, notificationId }: NotificationInteraction): NotificationResponse {
  return { data, actionIdentifier: action ?? 'tap', userText: text, notificationId };
}

export function addNotificationReceivedListener(listener: (data: NotificationData) => void): Subscription {
  return { remove: onNotificationReceived(listener) };
}

export function addNotificationResponseListener(
  listener: (response: NotificationResponse) => void,
): Subscription {
  return { remove: onNotificationInteraction((interaction) => listener(toResponse(interaction))) };
}

/** Returns the tap or action that launched the app, only once. */
export async function consumeInitialNotificationResponse(): Promise<NotificationResponse | null> {
  const interaction = await consumeInitialInteraction();
  return interaction && toResponse(interaction);
}

/** Returns what the user did with a notification while the app was closed. Null for any other task. */
export function parseTaskResponse(task: Record<string, unknown>): NotificationResponse | null {
  const interaction = parseTaskInteraction(task);
  return interaction && toResponse(interaction);
}

const claimedResponses = new Set<string>();

/** Returns true only the first time, because the platform may deliver the same tap twice. */
export function claimNotificationResponse(response: NotificationResponse): boolean {
  const key = [response.notificationId, response.actionIdentifier, response.userText ?? ''].join('|');
  if (claimedResponses.has(key)) return false;
  claimedResponses.add(key);
  return true;
}

export function isQuickReplyResponse({ actionIdentifier, userText }: NotificationResponse): boolean {
  return actionIdentifier === QUICK_REPLY_ACTION_ID && Boolean(userText?.trim());
}

export function extractRouteTarget(data: NotificationData): PushOpenTarget | null {
  const { conversationId, messageId } = data;
  if (typeof conversationId !== 'string' || !conversationId) return null;
  return typeof messageId === 'string' && messageId ? { conversationId, messageId } : { conversationId };
}

// --- Badge

/** What caused a badge change; for diagnostics only. */
export type BadgeReason =
  'inbox_loaded' | 'push_received' | 'mark_read_action' | 'app_foreground' | 'chat_opened' | 'mark_all_read';

type BadgeSetter = (count: number) => unknown;

export function targetBadge(total: unknown): number | null {
  return typeof total === 'number' && Number.isFinite(total) ? Math.max(0, Math.floor(total)) : null;
}

export async function applyBadgeTotal(
  { setters }: { setters: BadgeSetter[] },
  total: unknown,
  reason: BadgeReason,
): Promise<number | null> {
  const target = targetBadge(total);
  if (target === null) return null;
  log('badge', { target, reason });
  for (const setter of setters) {
    try {
      await setter(target);
    } catch (error) {
      log('setting the badge failed', { error: String(error) }); // some launchers have none
    }
  }
  return target;
}

export async function syncBadgeCount(total: unknown, reason: BadgeReason = 'inbox_loaded'): Promise<void> {
  // Behind the decoy PIN, the number would reveal messages that are not visible anywhere.
  const visibleTotal = isDecoyMode() ? 0 : total;
  await applyBadgeTotal({ setters: [nativePush.setAppBadge, setBadge] }, visibleTotal, reason);
}

/** Sets the badge to the server's number, never to one counted here. */
export async function refreshBadgeFromServer(reason: BadgeReason): Promise<void> {
  const isSameSignIn = createSignInCheck();
  try {
    const { badgeCount } = await apiClient.get<{ badgeCount: number }>('/me/unread-counts', AUTH);
    if (isSameSignIn()) await syncBadgeCount(badgeCount, reason);
  } catch (error) {
    log('reading the unread total failed', { error: String(error) });
  }
}

// --- For the lifetime of the process

setForegroundNotificationFilter(async ({ conversationId, messageId }) => {
  if (isDecoyMode()) return false;
  if (typeof conversationId !== 'string' || typeof messageId !== 'string') return true;
  return !(await hasPresentedNotificationForMessage(conversationId, messageId));
});
onDecoyModeChange(() => void clearNotificationsInDecoyMode());
nativePush.setAppForeground(getAppState() === 'active');
onAppStateChange(() => reportForeground());
nativePush.addScreenStateListener((on) => {
  if (on) reportForeground();
  else nativePush.setAppForeground(false);
});
ensureMessageCategory().catch((error) =>
  log('registering the reply action failed', { error: String(error) }),
);
