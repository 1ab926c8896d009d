import { expect, test, vi } from 'vitest';
import { useAppAlertStore } from './alert-store';
import { confirmAndShareToFeed } from './publish-to-feed';

const sendMessage = vi.hoisted(() => vi.fn());
vi.mock('./message-store', () => ({ useMessageStore: { getState: () => ({ sendMessage }) } }));
vi.mock('./send-to-chats', () => ({
  prepareTextForChat: async (_chatId: string, { text }: { text: string }) => text,
}));
vi.mock('@/api/feed-api', () => ({ ensureMyFeedConversation: async () => 'own feed' }));

test('nothing is published without the user’s consent, and a mini app can ask only one question at a time', async () => {
  sendMessage.mockResolvedValueOnce(undefined).mockRejectedValueOnce(new Error('offline'));
  const results = [1, 2, 3].map((number) => confirmAndShareToFeed('text', [], `app ${number}`));
  const [first, second, third] = useAppAlertStore.getState().queue;
  expect(await confirmAndShareToFeed('text', [], 'app 1')).toBe('cancelled');
  first?.buttons[0]?.onPress?.();
  expect(await results[0]).toBe('cancelled');
  expect(sendMessage).not.toHaveBeenCalled();
  second?.buttons[1]?.onPress?.();
  expect(await results[1]).toBe('published');
  third?.buttons[1]?.onPress?.();
  expect(await results[2]).toBe('failed');
});
