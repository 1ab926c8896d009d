import { Platform } from 'react-native';
import { ChatListScreen } from '@/features/chat-list/chat-list-screen';
import { fetchAhead } from '@/platform/old-page';
import { useFetchedAhead } from '@/shell/use-fetched-ahead';
import { useConversationListStore } from '@/store/conversation-list-store';
import { useIsShown } from '@/ui/use-is-shown';

const fetchChatScreen = () => import('../chats/[chatId]');
const fetchOtherScreens = async () => {
  await fetchChatScreen();
  await fetchAhead(() => Promise.all([import('./feed'), import('../space/details')]));
};
/** Lets the chat screen load first, which is usually opened first. */
const CHATS_ARE_THERE_MS = 800;

export default function ChatsRoute() {
  const hasChats = useConversationListStore(
    ({ conversations, isComplete }) => conversations.length > 0 || isComplete,
  );
  const areTabsShown = useIsShown();
  // Loaded on the first click, the chat screen would show its loading state for a third of a second; loaded
  // before the chats, it would delay them.
  useFetchedAhead(hasChats && fetchChatScreen);
  useFetchedAhead(hasChats && fetchOtherScreens, CHATS_ARE_THERE_MS);
  // After a sign-in there is nothing to list yet, and the tabs are enough to render for one browser frame.
  return hasChats || areTabsShown || Platform.OS !== 'web' ? <ChatListScreen /> : null;
}
