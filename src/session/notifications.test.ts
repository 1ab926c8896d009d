import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { setDecoyMode } from '@/core/current-account';
import { setAppStateForTest } from '@/platform/app-state.node';
import { badge, drawer } from '@/platform/notifications.node';
import { callsOf, mockResults, recordedCalls } from '../../tests/helpers/push-module-mock';
import { apiClient } from './api-client';
import * as notifications from './notifications';

vi.mock('./native-push-module', () => import('../../tests/helpers/push-module-mock'));

const fail = () => {
  throw new Error('broken');
};

beforeEach(() => {
  recordedCalls.length = 0;
  drawer.clear();
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

test.each([
  [3.7, 3],
  [-2, 0],
  [0, 0],
  [Number.NaN, null],
  [Number.POSITIVE_INFINITY, null],
  ['5', null],
  [null, null],
])('an unread total of %s sets the badge to %s', async (total, target) => {
  expect(notifications.targetBadge(total)).toBe(target);
  mockResults.setAppBadge = fail; // a launcher without badges must not affect the other badge
  await notifications.syncBadgeCount(8);
  await notifications.syncBadgeCount(total);
  expect(badge).toBe(target ?? 8);
});

test('a message that the native module cannot show still gets a notification with a reply field', async () => {
  const message = { title: 'Анна', body: '[b]Привет[/b]', conversationId: 'c', messageId: 'm' };
  mockResults.presentLocal = undefined;
  await notifications.notifyNewMessage(message);
  expect(callsOf('presentLocal')).toMatchObject([[{ body: 'Привет', senderName: 'Анна', canReply: '1' }]]);
  expect(drawer.size).toBe(0);

  mockResults.presentLocal = fail;
  await notifications.notifyNewMessage(message);
  await notifications.notifyNewMessage({ title: 'Новое уведомление', body: 'Откройте приложение' });
  const [chatNotification, generalNotification] = [...drawer.values()];
  expect(chatNotification).toMatchObject({
    body: 'Привет',
    category: 'new_message',
    data: { conversationId: 'c' },
  });
  expect(generalNotification).toEqual({ title: 'Новое уведомление', body: 'Откройте приложение' });
  expect(await notifications.hasPresentedNotificationForMessage('c', 'm')).toBe(true);
  expect(await notifications.hasPresentedNotificationForMessage('c', 'next')).toBe(false);

  await notifications.dismissNotificationsForConversation('c');
  expect([...drawer.values()]).toEqual([generalNotification]);
});

test('behind the decoy PIN nothing reveals real chats, not even a notification already in progress', async () => {
  const message = { title: 'Анна', body: 'Привет', conversationId: 'c', messageId: 'm' };
  mockResults.presentLocal = fail;
  await notifications.notifyNewMessage(message);
  await notifications.syncBadgeCount(3);
  const pendingNotification = notifications.notifyNewMessage({ ...message, messageId: 'n' });
  setDecoyMode(true);
  await pendingNotification;
  expect([drawer.size, badge]).toEqual([0, 0]);

  // Even a notification that is removed immediately would have been seen.
  const showing = vi.spyOn(drawer, 'set');
  await notifications.notifyNewMessage(message);
  await notifications.notifyQuickReplyFailed('c', 'Буду в шесть');
  await notifications.notifyIncomingCall('call', 'Анна', 'Входящий аудиозвонок');
  await notifications.syncBadgeCount(4);
  expect([showing.mock.calls, badge]).toEqual([[], 0]);

  setDecoyMode(false);
  await notifications.notifyNewMessage(message);
  expect(drawer.size).toBe(1);
});

test('reporting the foreground to the native module is retried up to three times, until it accepts', async () => {
  vi.useFakeTimers();
  notifications.setActiveConversation('c');
  mockResults.setAppForeground = false;
  setAppStateForTest('active');
  await vi.advanceTimersByTimeAsync(400 + 800 + 1200 + 10_000);
  expect(callsOf('setAppForeground')).toHaveLength(4);
  expect(callsOf('dismissConversation')).toEqual([]);

  setAppStateForTest('active');
  mockResults.setAppForeground = true;
  await vi.advanceTimersByTimeAsync(10_000);
  expect(callsOf('setAppForeground')).toHaveLength(6);
  expect(callsOf('dismissConversation')).toEqual([['c']]);
});

test('the server receives the push token and the payload key, even if the connection fails once', async () => {
  const networkError = new TypeError('Network request failed');
  const post = vi.spyOn(apiClient, 'post').mockRejectedValueOnce(networkError).mockResolvedValue(undefined);
  mockResults.getHmsPushTokenAsync = 't';
  mockResults.getPushPayloadKey = 'k';
  await notifications.registerPushToken('d/1');
  expect(post).toHaveBeenCalledTimes(2);
  const [path, body] = post.mock.lastCall!;
  expect(path).toBe('/devices/d%2F1/push-token');
  expect(body).toMatchObject({ token: 't', provider: 'HMS', nativeNotifications: true, payloadKey: 'k' });
});

test('one tap opens one chat, and another reply from the same notification counts separately', () => {
  const tap = { data: {}, actionIdentifier: 'tap', userText: null, notificationId: 'n' };
  const reply = { ...tap, actionIdentifier: notifications.QUICK_REPLY_ACTION_ID };
  const claims = [tap, tap, { ...reply, userText: 'a' }, { ...reply, userText: 'b' }];
  expect(claims.map(notifications.claimNotificationResponse)).toEqual([true, false, true, true]);
  expect(notifications.extractRouteTarget({ messageId: 'm' })).toBeNull();
});
