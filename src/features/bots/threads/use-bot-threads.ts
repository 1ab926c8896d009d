import { useEffect, useEffectEvent, useRef } from 'react';
import type { BotThread } from '@/model/types/bots';
import { onAppStateChange } from '@/platform/app-state';
import { useBotThreadsStore } from '@/store/bot-threads-store';

const NO_THREADS: readonly BotThread[] = [];

/**
 * Returns the threads of a chat with a bot. Reloads them when the app becomes active, or when
 * `messageThreadIds` shows that a thread was added or removed.
 */
export function useBotThreads(
  botUserId: string | null,
  chatId: string,
  enabled: boolean,
  messageThreadIds: readonly string[],
) {
  const activeBotId = enabled ? botUserId : null;
  const threads = useBotThreadsStore(({ byChat }) => (activeBotId ? byChat[chatId] : undefined));
  const refresh = async () => {
    if (activeBotId) await useBotThreadsStore.getState().load(activeBotId, chatId);
  };
  const refreshNow = useEffectEvent(() => void refresh());

  /** Thread ids in the messages at the last comparison. */
  const lastThreadIds = useRef('');
  useEffect(() => {
    if (!activeBotId || !chatId) return;
    lastThreadIds.current = '';
    refreshNow();
    return onAppStateChange((state) => {
      if (state === 'active') refreshNow();
    });
  }, [activeBotId, chatId]);

  // Detects threads created elsewhere, or deleted there together with their messages.
  const idsInMessages = [...messageThreadIds].sort().join();
  const refreshIfThreadsChanged = useEffectEvent((ids: string) => {
    const previousIds = lastThreadIds.current ? lastThreadIds.current.split(',') : [];
    const currentIds = ids ? ids.split(',') : [];
    lastThreadIds.current = ids;
    const isListed = (id: string) => Boolean(threads?.some((thread) => thread.id === id));
    const hasNewThread = currentIds.some((id) => !previousIds.includes(id) && !isListed(id));
    const hasDeletedThread = previousIds.some((id) => !currentIds.includes(id) && isListed(id));
    if (hasNewThread || hasDeletedThread) refreshNow();
  });
  const loaded = threads !== undefined;
  useEffect(() => {
    if (loaded) refreshIfThreadsChanged(idsInMessages);
  }, [loaded, idsInMessages]);

  const requireBotId = () => {
    if (!activeBotId) throw new Error('no bot');
    return activeBotId;
  };
  return {
    threads: threads ?? NO_THREADS,
    loaded,
    refresh,
    create: async (title: string) => useBotThreadsStore.getState().create(requireBotId(), chatId, title),
    rename: async (threadId: string, title: string) =>
      useBotThreadsStore.getState().rename(requireBotId(), chatId, threadId, title),
    remove: async (threadId: string) =>
      useBotThreadsStore.getState().remove(requireBotId(), chatId, threadId),
  };
}

export type BotThreads = ReturnType<typeof useBotThreads>;
