import { expect, test, vi } from 'vitest';
import { upsertMessages } from '@/storage/messages';
import { message, signInNewUser } from '@/storage/test-fixtures';
import { getForwardItems } from './open-forward';
import { forwardSharedItems } from './shared-message';

const router = vi.hoisted(() => ({ push: vi.fn() }));
vi.mock('expo-router', () => ({ router }));
vi.mock('react-native', () => ({ Keyboard: { dismiss: () => {} } }));

test('a message forwarded again from the shared media names its original author, unless it was edited', async () => {
  signInNewUser();
  const forwardedFromSenderId = 'anna';
  const editedAt = '2026-01-01T12:00:00.000Z';
  await upsertMessages([
    message(1, { senderId: 'boris', forwardedFromSenderId }),
    message(2, { senderId: 'boris', forwardedFromSenderId, editedAt }),
    message(3, { senderId: 'boris' }),
  ]);
  const entries = [1, 2, 3].map((sequence) => ({
    key: `${sequence}`,
    messageId: `message-${sequence}`,
    conversationId: 'chat',
    senderId: 'boris',
    createdAt: `${sequence}`,
    url: 'https://example.com/lake',
  }));
  await forwardSharedItems(entries);
  const { params } = router.push.mock.lastCall![0];
  expect(getForwardItems(params).map(({ senderId }) => senderId)).toEqual(['anna', 'boris', 'boris']);
});
