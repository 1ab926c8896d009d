import { expect, test, vi } from 'vitest';
import { chat } from '@/storage/test-fixtures';
import { useConversationListStore } from '@/store/conversation-list-store';
import { createChatView } from './create-chat-view';

vi.mock('expo-router', () => ({ router: {} }));
vi.mock('react-native-safe-area-context', () => ({}));

test('a group opens with its name from the chat list', () => {
  useConversationListStore.setState({ conversations: [chat({ type: 'group', decryptedTitle: 'Поход' })] });
  const view = createChatView({ chatId: 'chat', embedded: true });
  expect(view.store.getState().groupTitle).toBe('Поход');
});
