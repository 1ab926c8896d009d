import { ChatListScreen } from '@/features/chat-list/chat-list-screen';
import { useFetchedAhead } from '@/shell/use-fetched-ahead';

const fetchChatScreen = () => import('../chats/[chatId]');
const fetchOtherScreens = () => Promise.all([import('./feed'), import('../space/details')]);
/** First what is pressed first. */
const CHATS_ARE_THERE_MS = 800;

export default function ChatsRoute() {
  // Fetched with the first click, it would show its waiting state for a third of a second.
  useFetchedAhead(fetchChatScreen);
  useFetchedAhead(fetchOtherScreens, CHATS_ARE_THERE_MS);
  return <ChatListScreen />;
}
