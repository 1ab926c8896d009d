import { expect, jest, test } from '@jest/globals';
import { waitFor } from '@testing-library/react-native/pure';
import { parseTaskInteraction, setBadge } from '@/platform/notifications';
import { registerPushToken } from '@/session/notifications';

const mockPhone = { isAllowed: false, notifications: ['Сообщение не отправлено'], badge: 4 };
jest.mock('expo-notifications', () => ({
  AndroidImportance: { HIGH: 6 },
  setNotificationHandler() {},
  setNotificationCategoryAsync: async () => {},
  setNotificationChannelAsync: async () => {},
  getPermissionsAsync: async () => ({ status: mockPhone.isAllowed ? 'granted' : 'undetermined' }),
  async requestPermissionsAsync() {
    mockPhone.isAllowed = true;
    return { status: 'granted' };
  },
  getDevicePushTokenAsync: async () => ({}),
  getPresentedNotificationsAsync: async () => mockPhone.notifications,
  async setBadgeCountAsync(count: number) {
    if (count === 0) mockPhone.notifications = [];
    mockPhone.badge = count;
  },
}));

test('permission for notifications is requested even without a push project', async () => {
  await registerPushToken('device');
  await waitFor(() => expect(mockPhone.isAllowed).toBe(true));
});

test('clearing an empty badge removes no notifications', async () => {
  await setBadge(0);
  expect(mockPhone.notifications).toHaveLength(1);
  await setBadge(2);
  mockPhone.notifications = [];
  await setBadge(0);
  expect(mockPhone.badge).toBe(0);
});

test('the background task receives a reply that was typed into a notification', () => {
  const content = { title: 'Соня', dataString: '{"conversationId":"c"}' };
  const notification = { request: { identifier: 'n', content } };
  const response = { actionIdentifier: 'quick_reply', userText: 'Иду', notification };
  const interaction = {
    notificationId: 'n',
    action: 'quick_reply',
    text: 'Иду',
    data: { conversationId: 'c' },
  };
  expect(parseTaskInteraction(response)).toEqual(interaction);
  expect(parseTaskInteraction({ notification: null, data: {} })).toBeNull();
});
