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
/** First what is pressed first. */
const CHATS_ARE_THERE_MS = 800;

export default function ChatsRoute() {
  const hasChats = useConversationListStore(
    ({ conversations, isComplete }) => conversations.length > 0 || isComplete,
  );
  const areTabsShown = useIsShown();
  // Fetched with the first click, it would show its waiting state for a third of a second; before the chats, it would
  // hold them up.
  useFetchedAhead(hasChats && fetchChatScreen);
  useFetchedAhead(hasChats && fetchOtherScreens, CHATS_ARE_THERE_MS);
  // After a sign-in there is nothing to list yet, and to draw the tabs is work enough for one frame of a browser.
  return hasChats || areTabsShown || Platform.OS !== 'web' ? <ChatListScreen /> : null;
}
