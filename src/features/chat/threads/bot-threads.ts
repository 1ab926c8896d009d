import { threadTitleFromText } from '@/features/bots/threads/thread-title';
import { stripMarkup } from '@/model/markup';
import type { BotInfo, BotThread } from '@/model/types/bots';
import type { ConversationDetail } from '@/model/types/chats';
import { botCardKey, useBotStore } from '@/store/bot-store';
import { createThreadWithTimeout, useBotThreadsStore } from '@/store/bot-threads-store';
import { ALL_TOPICS, topicKeyOf } from '@/store/group-topics-store';
import { type MessageStore, useMessageStore } from '@/store/message-store';
import { type ChatView, useChatState, useChatView } from '../chat-view';
import { botOf } from '../people/use-chat-bots';
import type { ShownThreads } from './topic-view';

const NO_THREADS: readonly BotThread[] = [];

const canCreateThreads = (card: BotInfo) => card.usersCanCreateThreads !== false;

/** Returns the bot of a direct chat, if it has threads. */
const getCardWithThreads = (detail: ConversationDetail | null, byKey = useBotStore.getState().byKey) => {
  const bot = botOf(detail);
  const card = bot && detail && byKey[botCardKey(bot.id, detail.id)]?.info;
  return card?.threadsEnabled ? card : null;
};

/** Returns the threads of a chat with a bot, as displayed in the timeline; null in chats without threads. */
export function useShownBotThreads(): ShownThreads | null {
  const { chatId } = useChatView();
  const detail = useChatState((state) => state.detail);
  const card = useBotStore(({ byKey }) => getCardWithThreads(detail, byKey));
  const isEnabled = card !== null;
  const topics = useBotThreadsStore(({ byChat }) => (isEnabled && byChat[chatId]) || NO_THREADS);
  const selectedThreadId = useChatState((state) => state.openBotThread);
  if (!card) return null;
  const openThread = topicKeyOf(selectedThreadId, topics);
  return {
    isEnabled,
    topics,
    view: openThread ?? ALL_TOPICS,
    isByTopic: openThread !== null,
    isBotChat: true,
    canCreate: canCreateThreads(card),
  };
}

/** Returns the bot thread to which the chat is currently limited. */
export const getOpenBotThread = (view: ChatView): string | null =>
  findBotThread(view, view.store.getState().openBotThread);

/** Returns the id of a thread that exists; null in chats without threads, and for deleted threads. */
export const findBotThread = ({ chatId, store }: ChatView, threadId?: string | null): string | null =>
  getCardWithThreads(store.getState().detail)
    ? topicKeyOf(threadId, useBotThreadsStore.getState().byChat[chatId])
    : null;

type ThreadOptions = Pick<NonNullable<Parameters<MessageStore['sendMessage']>[5]>, 'pendingThread'>;

/** Starts a thread for a message outside all threads of a bot, unless it is a command or a reply. */
export function createBotThreadForMessage(
  { chatId, store }: ChatView,
  { text, replyToMessageId }: { text: string; replyToMessageId: string | null },
): ThreadOptions {
  const { detail } = store.getState();
  const card = getCardWithThreads(detail);
  const bot = botOf(detail);
  if (!card || !bot) return {};
  const rows = useMessageStore.getState().byConversation[chatId]?.rows;
  const isReply = replyToMessageId && rows?.some(({ messageId }) => messageId === replyToMessageId);
  const isCommand = /^\/[a-z\d_]/i.test(text.trim());
  if (!canCreateThreads(card) || isReply || isCommand) return {};
  // Polls, files and the like are sent as texts that start with a space, and provide no title.
  const title = threadTitleFromText(text.startsWith(' ') ? '' : stripMarkup(text));
  return { pendingThread: createThreadWithTimeout(bot.id, chatId, title) };
}
