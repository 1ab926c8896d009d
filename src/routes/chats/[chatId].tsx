import { ChatScreen } from '@/features/chat/chat-screen';
import { usePreloadScreen } from '@/shell/use-preload-screen';

/** Lets the chat open before its pages are loaded. */
const CHAT_OPENS_MS = 500;

const fetchPagesOfChat = () => Promise.all([import('../group/details'), import('../profile/[userId]')]);

export default function ChatRoute() {
  usePreloadScreen(fetchPagesOfChat, CHAT_OPENS_MS);
  return <ChatScreen />;
}
