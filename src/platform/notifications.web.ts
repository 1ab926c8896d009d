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

const presented = new Map<string, { shown: Notification; data: NotificationData }>();
const answers = createListeners<[answer: NotificationInteraction]>();

/** The lock held by the page that the user is looking at. */
const IN_FRONT = 'kestrup-page-in-front';
let leaveFront: (() => void) | null = null;
let ownHold: Promise<unknown> = Promise.resolve();
let showsMessages = true;

function noteFront() {
  const isInFront = showsMessages && document.visibilityState === 'visible' && document.hasFocus();
  if (!navigator.locks || isInFront === (leaveFront !== null)) return;
  if (leaveFront) {
    leaveFront();
    leaveFront = null;
  } else {
    const left = new Promise<void>((resolve) => {
      leaveFront = resolve;
    });
    ownHold = navigator.locks.request(IN_FRONT, { mode: 'shared' }, () => left);
  }
}

noteFront();
for (const event of ['focus', 'blur']) window.addEventListener(event, noteFront);
document.addEventListener('visibilitychange', noteFront);

/** For a page that displays no messages: other pages notify of them even while this one is in front. */
export function letOtherTabsNotify() {
  showsMessages = false;
  noteFront();
}

async function isAnotherPageInFront(): Promise<boolean> {
  noteFront();
  if (!navigator.locks || leaveFront) return false;
  await ownHold; // this page may have lost the focus just now
  const { held } = await navigator.locks.query();
  return held?.some(({ name }) => name === IN_FRONT) ?? false;
}

// A later page could not close these notifications, neither when their chat is read nor behind the decoy PIN.
window.addEventListener('pagehide', () => {
  for (const { shown } of presented.values()) shown.close();
});

/** Only for pushes shown by the system. A page shows every notification itself and decides beforehand. */
export function setForegroundNotificationFilter(_mayShow: (data: NotificationData) => Promise<boolean>) {}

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
  if (await isAnotherPageInFront()) return; // that page shows the message or notifies of it
  const data = content.data ?? {};
  // Several hidden pages notify of the same message or call: the browser shows one notification per tag.
  const id = [data.messageId, data.callId].find((value) => typeof value === 'string') ?? randomUuid();
  const options = { body: content.body, tag: id, icon: '/icons/icon-192.png' };
  const shown = showByPage(content.title, options);
  if (!shown) return showByWorker(content.title, { ...options, data });
  presented.set(id, { shown, data });
  shown.onclose = () => presented.delete(id);
  shown.onclick = () => {
    window.focus();
    shown.close();
    tellPress({ id, data });
  };
}

/** Returns null if only a service worker may show notifications. */
function showByPage(title: string, options: NotificationOptions): Notification | null {
  try {
    return new Notification(title, options);
  } catch {
    return null;
  }
}

function tellPress({ id: notificationId, data }: { id: string; data: NotificationData }) {
  answers.emit({ notificationId, action: null, text: null, data });
}
onWorkerNotificationPress(tellPress);

export async function listShownNotifications(): Promise<{ id: string; data: NotificationData }[]> {
  return [...[...presented].map(([id, { data }]) => ({ id, data })), ...(await listShownByWorker())];
}

export async function dismissNotification(id: string): Promise<void> {
  presented.get(id)?.shown.close();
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

export const onNotificationInteraction = answers.on;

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
