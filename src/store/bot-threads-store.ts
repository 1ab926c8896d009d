import { createBotThread, deleteBotThread, listBotThreads, renameBotThread } from '@/api/bot-platform-api';
import { createAccountStore } from '@/core/account-store';
import { createAccountCheck } from '@/core/current-account';
import type { BotThread } from '@/model/types/bots';
import { createStaleResponseGuard } from '@/tools/stale-response-guard';
import { useConnectionStore } from './connection-store';
import { useDraftStore } from './draft-store';

/** How long a message waits for the thread that is created for it. */
const THREAD_WAIT_MS = 3000;

interface BotThreadsState {
  /** By chat, in the server's order. Chats whose threads were never loaded have no entry. */
  byChat: Readonly<Record<string, readonly BotThread[]>>;
  /** Never rejects: on failure, the previous list stays. */
  load(botUserId: string, chatId: string): Promise<void>;
  /** Adds a thread that already exists on the server. */
  add(chatId: string, thread: BotThread): void;
  create(botUserId: string, chatId: string, title: string): Promise<BotThread>;
  rename(botUserId: string, chatId: string, threadId: string, title: string): Promise<BotThread>;
  remove(botUserId: string, chatId: string, threadId: string): Promise<void>;
}

/** The threads of chats with bots. */
export const useBotThreadsStore = createAccountStore<BotThreadsState>((set, get) => {
  const responseGuard = createStaleResponseGuard();

  /** Drafts of threads that no longer exist move to the chat. */
  function replaceThreads(chatId: string, threads: readonly BotThread[]) {
    const ids = threads.map(({ id }) => id);
    // Comes first, so that the chat already has the draft when the thread disappears.
    useDraftStore.getState().moveDraftsOfRemovedTopics(chatId, ids);
    set(({ byChat }) => ({ byChat: { ...byChat, [chatId]: threads } }));
  }

  function change(chatId: string, update: (threads: readonly BotThread[]) => readonly BotThread[]) {
    responseGuard.invalidate(chatId);
    set(({ byChat }) => ({ byChat: { ...byChat, [chatId]: update(byChat[chatId] ?? []) } }));
  }

  return {
    byChat: {},
    load: (botUserId, chatId) =>
      responseGuard
        .request(
          () => listBotThreads(botUserId, chatId),
          (threads) => replaceThreads(chatId, threads),
          chatId,
        )
        .catch(() => {}), // the previous list stays
    add: (chatId, thread) =>
      // The loaded list may already contain it.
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
      responseGuard.invalidate(chatId);
      replaceThreads(
        chatId,
        (get().byChat[chatId] ?? []).filter(({ id }) => id !== threadId),
      );
    },
  };
});

/**
 * Creates a thread for a message that waits for it, and returns its ID. Returns null when offline or after 3
 * seconds: the message is then sent without one, and a thread created too late is deleted.
 */
export async function createThreadWithTimeout(
  botUserId: string,
  chatId: string,
  title: string,
): Promise<string | null> {
  if (!useConnectionStore.getState().isOnline) return null;
  const isSameAccount = createAccountCheck();
  let hasTimedOut = false;
  const creation = createBotThread(botUserId, chatId, title).then(
    (thread) => {
      const isCurrent = isSameAccount();
      if (hasTimedOut) {
        // On failure it stays, empty.
        if (isCurrent) deleteBotThread(botUserId, chatId, thread.id).catch(() => {});
        return null;
      }
      if (isCurrent) useBotThreadsStore.getState().add(chatId, thread);
      return thread.id;
    },
    () => null,
  );
  const timeout = new Promise<null>((resolve) => {
    setTimeout(() => {
      hasTimedOut = true;
      resolve(null);
    }, THREAD_WAIT_MS);
  });
  return Promise.race([creation, timeout]);
}
