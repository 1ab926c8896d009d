import { createListeners } from '@/tools/listeners';
import type {
  NotificationChannel,
  NotificationContent,
  NotificationData,
  NotificationInteraction,
  NotificationPermission,
  ReplyCategory,
} from './notification-types';
import { randomUuid } from './random';
import {
  closeShownByWorker,
  listShownByWorker,
  onWorkerNotificationPress,
  showByWorker,
} from './worker-notifications';

export type * from './notification-types';

/** Browsers let a page ask for the permission only after a click. */
export const REQUESTS_PERMISSION_AT_SIGN_IN = false;

const presented = new Map<string, { notification: Notification; data: NotificationData }>();
const interactions = createListeners<[interaction: NotificationInteraction]>();

/** The lock held by the page that the user is looking at. */
const FOREGROUND_LOCK = 'kestrup-page-in-front';
let releaseForegroundLock: (() => void) | null = null;
let foregroundLock: Promise<unknown> = Promise.resolve();
let showsMessages = true;

function updateForegroundLock() {
  const isInForeground = showsMessages && document.visibilityState === 'visible' && document.hasFocus();
  const holdsLock = releaseForegroundLock !== null;
  if (!navigator.locks || isInForeground === holdsLock) return;
  if (releaseForegroundLock) {
    releaseForegroundLock();
    releaseForegroundLock = null;
  } else {
    const released = new Promise<void>((resolve) => {
      releaseForegroundLock = resolve;
    });
    foregroundLock = navigator.locks.request(FOREGROUND_LOCK, { mode: 'shared' }, () => released);
  }
}

updateForegroundLock();
for (const event of ['focus', 'blur']) window.addEventListener(event, updateForegroundLock);
document.addEventListener('visibilitychange', updateForegroundLock);

/** For a page that displays no messages: other pages notify of them even while this one is in front. */
export function letOtherTabsNotify() {
  showsMessages = false;
  updateForegroundLock();
}

async function isOtherPageInForeground(): Promise<boolean> {
  updateForegroundLock();
  if (!navigator.locks || releaseForegroundLock) return false;
  await foregroundLock; // this page may have lost the focus just now
  const { held } = await navigator.locks.query();
  return held?.some(({ name }) => name === FOREGROUND_LOCK) ?? false;
}

// A later page could not close these notifications, neither when their chat is read nor behind the decoy PIN.
window.addEventListener('pagehide', () => {
  for (const { notification } of presented.values()) notification.close();
});

/** Only for pushes shown by the system. A page shows every notification itself and decides beforehand. */
export function setForegroundNotificationFilter(_shouldShow: (data: NotificationData) => Promise<boolean>) {}

export async function getNotificationPermission(): Promise<NotificationPermission> {
  if (typeof Notification === 'undefined') return 'denied';
  return Notification.permission === 'default' ? 'undetermined' : Notification.permission;
}

export async function requestNotificationPermission(): Promise<NotificationPermission> {
  if (typeof Notification === 'undefined') return 'denied';
  const permission = await Notification.requestPermission();
  return permission === 'default' ? 'undetermined' : permission;
}

export async function createNotificationChannel(_channel: NotificationChannel): Promise<void> {}

export async function registerReplyCategory(_category: ReplyCategory): Promise<void> {}

export async function showNotification(content: NotificationContent, _channelId?: string): Promise<void> {
  if ((await getNotificationPermission()) !== 'granted') return;
  if (await isOtherPageInForeground()) return; // that page shows the message or notifies of it
  const data = content.data ?? {};
  // Several hidden pages notify of the same message or call: the browser shows one notification per tag.
  const id = [data.messageId, data.callId].find((value) => typeof value === 'string') ?? randomUuid();
  const options = { body: content.body, tag: id, icon: '/icons/icon-192.png' };
  const notification = createPageNotification(content.title, options);
  if (!notification) return showByWorker(content.title, { ...options, data });
  presented.set(id, { notification, data });
  notification.onclose = () => {
    // The browser also closes a notification that a newer one with the same tag has replaced.
    if (presented.get(id)?.notification === notification) presented.delete(id);
  };
  notification.onclick = () => {
    window.focus();
    notification.close();
    emitTap({ id, data });
  };
}

/** Returns null if only a service worker may show notifications. */
function createPageNotification(title: string, options: NotificationOptions): Notification | null {
  try {
    return new Notification(title, options);
  } catch {
    return null;
  }
}

function emitTap({ id: notificationId, data }: { id: string; data: NotificationData }) {
  interactions.emit({ notificationId, action: null, text: null, data });
}
onWorkerNotificationPress(emitTap);

export async function listShownNotifications(): Promise<{ id: string; data: NotificationData }[]> {
  return [...[...presented].map(([id, { data }]) => ({ id, data })), ...(await listShownByWorker())];
}

export async function dismissNotification(id: string): Promise<void> {
  presented.get(id)?.notification.close();
  presented.delete(id);
  await closeShownByWorker(id);
}

/** Installed web apps have a badge; in an ordinary tab the call does nothing. */
export async function setBadge(count: number): Promise<void> {
  if (!navigator.setAppBadge) return;
  if (count > 0) await navigator.setAppBadge(count);
  else await navigator.clearAppBadge();
}

export function onNotificationReceived(_listener: (data: NotificationData) => void): () => void {
  return () => {};
}

export const onNotificationInteraction = interactions.on;

export async function consumeInitialInteraction(): Promise<NotificationInteraction | null> {
  return null;
}

export const parseTaskInteraction = (_task: Record<string, unknown>): NotificationInteraction | null => null;

export async function getDevicePushToken(): Promise<{ type: string; token: string } | null> {
  return null;
}

export async function getRelayPushToken(_projectId: string): Promise<string> {
  throw new Error('browsers have no push token');
}
