import { useBotThreadsLayoutStore } from '@/features/bots/threads/layout-store';
import { BOT_THREAD_BAR_HEIGHT } from '@/features/bots/threads/thread-view-props';
import { usePlayerInset } from '../bars/player-inset';
import { useChatState } from '../chat-view';
import { useBotOfChat } from '../people/use-chat-bots';
import { useShownBotThreads } from '../threads/bot-threads';

/** Returns where the threads of a bot are displayed; null if there are none, or if the header opens them. */
export function useThreadNavigationPosition(): 'top' | 'left' | null {
  const threads = useShownBotThreads();
  const bot = useBotOfChat();
  const layout = useBotThreadsLayoutStore((state) => state.layout);
  const showsResults = useChatState(({ search }) => Boolean(search?.isListOpen));
  if (!threads || threads.topics.length === 0 || bot?.threadsSidebarMode || showsResults) return null;
  return layout;
}

/** Returns the height at the top of the messages that the audio player and the bar of bot threads cover. */
export const useCoveredTop = () =>
  usePlayerInset() + (useThreadNavigationPosition() === 'top' ? BOT_THREAD_BAR_HEIGHT : 0);
