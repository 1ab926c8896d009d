import { useEffect, useState } from 'react';
import { Platform } from 'react-native';
import { ChatListScreen } from '@/features/chat-list/chat-list-screen';
import { useFetchedAhead } from '@/shell/use-fetched-ahead';
import { useConversationListStore } from '@/store/conversation-list-store';

const fetchChatScreen = () => import('../chats/[chatId]');
const fetchOtherScreens = () => Promise.all([import('./feed'), import('../space/details')]);
/** First what is pressed first. */
const CHATS_ARE_THERE_MS = 800;
const FRAME_MS = 17;

export default function ChatsRoute() {
  const hasChats = useConversationListStore(
    ({ conversations, isComplete }) => conversations.length > 0 || isComplete,
  );
  const isDrawn = useFrameLater(hasChats || Platform.OS !== 'web');
  // Fetched with the first click, it would show its waiting state for a third of a second; before the chats, it would
  // hold them up.
  useFetchedAhead(hasChats && fetchChatScreen);
  useFetchedAhead(fetchOtherScreens, CHATS_ARE_THERE_MS);
  return isDrawn ? <ChatListScreen /> : null;
}

/** After a sign-in there is nothing to list yet, and to draw the tabs is work enough for one frame of a browser. */
function useFrameLater(isAtOnce: boolean): boolean {
  const [isTime, setTime] = useState(isAtOnce);
  useEffect(() => {
    const timer = setTimeout(() => setTime(true), FRAME_MS);
    return () => clearTimeout(timer);
  }, []);
  return isTime;
}
