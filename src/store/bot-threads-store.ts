import { createBotThread, deleteBotThread, listBotThreads, renameBotThread } from '@/api/bot-platform-api';
import { createAccountStore } from '@/core/account-store';
import { accountWatch } from '@/core/this-account';
import type { BotThread } from '@/model/types/bots';
import { createFreshAnswers } from '@/tools/fresh-answers';
import { useConnectionStore } from './connection-store';
import { useDraftStore } from './draft-store';

/** A message waits no longer than this for the thread that is made for it. */
const THREAD_WAIT_MS = 3000;

interface BotThreadsState {
  /** By chat, in the server's order. A chat whose threads were never loaded has no entry. */
  byChat: Readonly<Record<string, readonly BotThread[]>>;
  /** Never fails: the list before stays. */
  load(botUserId: string, chatId: string): Promise<void>;
  /** It stands on the server. */
  add(chatId: string, thread: BotThread): void;
  create(botUserId: string, chatId: string, title: string): Promise<BotThread>;
  rename(botUserId: string, chatId: string, threadId: string, title: string): Promise<BotThread>;
  remove(botUserId: string, chatId: string, threadId: string): Promise<void>;
}

/** The threads into which chats with bots are divided. */
export const useBotThreadsStore = createAccountStore<BotThreadsState>((set, get) => {
  const lists = createFreshAnswers();

  /** All that are left: what was begun in others goes on in the chat. */
  function show(chatId: string, threads: readonly BotThread[]) {
    const ids = threads.map(({ id }) => id);
    useDraftStore.getState().leaveTopics(chatId, ids); // first: the chat begins with the draft as it is when the thread goes
    set(({ byChat }) => ({ byChat: { ...byChat, [chatId]: threads } }));
  }

  function change(chatId: string, next: (threads: readonly BotThread[]) => readonly BotThread[]) {
    lists.outdate(chatId);
    set(({ byChat }) => ({ byChat: { ...byChat, [chatId]: next(byChat[chatId] ?? []) } }));
  }

  return {
    byChat: {},
    load: (botUserId, chatId) =>
      lists
        .ask(
          () => listBotThreads(botUserId, chatId),
          (threads) => show(chatId, threads),
          chatId,
        )
        .catch(() => {}), // the list before stays
    add: (chatId, thread) =>
      // The list may have come with it already.
      change(chatId, (threads) => [...threads.filter(({ id }) => id !== thread.id), thread]),
    async create(botUserId, chatId, title) {
      const thread = await createBotThread(botUserId, chatId, title);
      get().add(chatId, thread);
      return thread;
    },
    async rename(botUserId, chatId, threadId, title) {
      const renamed = await renameBotThread(botUserId, chatId, threadId, title);
      change(chatId, (threads) => threads.map((thread) => (thread.id === threadId ? renamed : thread)));
      return renamed;
    },
    async remove(botUserId, chatId, threadId) {
      await deleteBotThread(botUserId, chatId, threadId);
      lists.outdate(chatId);
      show(
        chatId,
        (get().byChat[chatId] ?? []).filter(({ id }) => id !== threadId),
      );
    },
  };
});

/**
 * The id of a new thread, for a message that waits for it. Null without a connection, and when it takes too long: the
 * message does without, and a thread that stands only then is not wanted any more.
 */
export async function makeThreadInTime(
  botUserId: string,
  chatId: string,
  title: string,
): Promise<string | null> {
  if (!useConnectionStore.getState().isOnline) return null;
  const isSameAccount = accountWatch();
  let isLate = false;
  const made = createBotThread(botUserId, chatId, title).then(
    (thread) => {
      const isSeen = isSameAccount();
      if (isLate) {
        if (isSeen) deleteBotThread(botUserId, chatId, thread.id).catch(() => {}); // it stays as an empty one
        return null;
      }
      if (isSeen) useBotThreadsStore.getState().add(chatId, thread);
      return thread.id;
    },
    () => null,
  );
  const timeout = new Promise<null>((resolve) => {
    setTimeout(() => {
      isLate = true;
      resolve(null);
    }, THREAD_WAIT_MS);
  });
  return Promise.race([made, timeout]);
}
