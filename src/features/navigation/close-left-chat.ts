import { router } from 'expo-router';
import { useConversationListStore } from '@/store/conversation-list-store';
import { useWidePaneStore } from '@/store/layout-store';

/** The user is out of a chat, or it is deleted: no list and no pane goes on showing it. */
export function closeLeftChat(conversationId: string) {
  const pane = useWidePaneStore.getState();
  if (pane.chatId === conversationId) pane.clear();
  void useConversationListStore.getState().syncFromServer();
  router.dismissTo('/chats');
}
