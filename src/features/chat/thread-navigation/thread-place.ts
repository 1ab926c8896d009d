import { useBotThreadsLayoutStore } from '@/features/bots/threads/layout-store';
import { BOT_THREAD_BAR_HEIGHT } from '@/features/bots/threads/thread-views';
import { usePlayerRoom } from '../bars/below-player';
import { useChatState } from '../contract';
import { useBotOfChat } from '../people/use-chat-bots';
import { useShownBotThreads } from '../threads/bot-threads';

/** Returns where the threads of a bot are displayed; null if there are none, or if the header opens them. */
export function useThreadPlace(): 'top' | 'left' | null {
  const shown = useShownBotThreads();
  const bot = useBotOfChat();
  const layout = useBotThreadsLayoutStore((state) => state.layout);
  const showsResults = useChatState(({ search }) => Boolean(search?.asList));
  if (!shown || shown.topics.length === 0 || bot?.threadsSidebarMode || showsResults) return null;
  return layout;
}

/** Returns how much of the messages the audio player and the bar with a bot's threads cover. */
export const useCoveredTop = () => usePlayerRoom() + (useThreadPlace() === 'top' ? BOT_THREAD_BAR_HEIGHT : 0);
