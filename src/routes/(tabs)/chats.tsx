import { Platform } from 'react-native';
import { ChatListScreen } from '@/features/chat-list/chat-list-screen';
import { preloadScripts } from '@/platform/outdated-build';
import { usePreloadScreen } from '@/shell/use-preload-screen';
import { useConversationListStore } from '@/store/conversation-list-store';
import { useHasRendered } from '@/ui/use-has-rendered';

const fetchChatScreen = () => import('../chats/[chatId]');
const fetchOtherScreens = async () => {
  await fetchChatScreen();
  await preloadScripts(() => Promise.all([import('./feed'), import('../space/details')]));
};
/** The chat screen loads before the others, because users usually open it first. */
const OTHER_SCREENS_DELAY_MS = 800;

export default function ChatsRoute() {
  const hasChats = useConversationListStore(
    ({ conversations, isComplete }) => conversations.length > 0 || isComplete,
  );
  const areTabsShown = useHasRendered();
  // Loaded on the first click, the chat screen would show its loading state for a third of a second; loaded
  // before the chats, it would delay them.
  usePreloadScreen(hasChats && fetchChatScreen);
  usePreloadScreen(hasChats && fetchOtherScreens, OTHER_SCREENS_DELAY_MS);
  // After a sign-in there is nothing to list yet, and the tabs are enough to render for one browser frame.
  return hasChats || areTabsShown || Platform.OS !== 'web' ? <ChatListScreen /> : null;
}
