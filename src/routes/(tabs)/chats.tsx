import { ChatListScreen } from '@/features/chat-list/chat-list-screen';
import { useFetchedAhead } from '@/shell/use-fetched-ahead';

const fetchChatScreen = () => import('../chats/[chatId]');

export default function ChatsRoute() {
  // Fetched with the first click, it would show its waiting state for a third of a second.
  useFetchedAhead(fetchChatScreen);
  return <ChatListScreen />;
}
