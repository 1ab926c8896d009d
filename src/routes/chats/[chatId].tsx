import { ChatScreen } from '@/features/chat/chat-screen';
import { usePreloadScreen } from '@/shell/use-preload-screen';

/** Lets the chat open before the code of its detail pages is loaded. */
const PRELOAD_DELAY_MS = 500;

const fetchPagesOfChat = () => Promise.all([import('../group/details'), import('../profile/[userId]')]);

export default function ChatRoute() {
  usePreloadScreen(fetchPagesOfChat, PRELOAD_DELAY_MS);
  return <ChatScreen />;
}
