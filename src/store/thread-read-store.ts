import { createAccountStore } from '@/core/account-store';
import type { MessageRow } from '@/model/types/timeline';

/** Key of the messages that belong to no known thread. */
export const MAIN_THREAD_KEY = 'main';

/** How far the threads of one chat have been read. All values are sequences. */
export interface ThreadReadMarks {
  /** The chat's own read mark: messages up to it are read in every thread. */
  readTo: bigint;
  /** Messages above it that were seen in their threads. */
  seen: ReadonlySet<bigint>;
  /**
   * By thread key: where the user has skipped to. Messages up to there count as read, even those that are not
   * loaded yet.
   */
  skippedTo?: Readonly<Record<string, bigint>>;
}

interface ThreadReadState {
  byChat: Readonly<Record<string, ThreadReadMarks>>;
  /** Called once per chat: nothing can be marked before. */
  seed(chatId: string, readTo: bigint): void;
  markRead(chatId: string, seen: ReadonlySet<bigint>): void;
  /** Called when the user goes to the end of a thread. */
  skipTo(chatId: string, threadKey: string, sequence: bigint): void;
  /** The chat's own read mark has advanced, on this device or another one. */
  updateReadTo(chatId: string, readTo: bigint): void;
}

/**
 * The server keeps one read mark for a whole chat, which ends before the first unread message in any thread.
 * This store tracks what was seen above it, and starts empty with each run of the app.
 */
export const useBotThreadReadStore = createAccountStore<ThreadReadState>((set, get) => {
  function change(chatId: string, changes: Partial<ThreadReadMarks>) {
    const { byChat } = get();
    const marks = byChat[chatId];
    if (marks) set({ byChat: { ...byChat, [chatId]: { ...marks, ...changes } } });
  }
  return {
    byChat: {},
    seed(chatId, readTo) {
      const { byChat } = get();
      if (!byChat[chatId]) set({ byChat: { ...byChat, [chatId]: { readTo, seen: new Set() } } });
    },
    markRead(chatId, seen) {
      if (seen.size > (get().byChat[chatId]?.seen.size ?? 0)) change(chatId, { seen: new Set(seen) });
    },
    skipTo: (chatId, threadKey, sequence) =>
      change(chatId, { skippedTo: { ...get().byChat[chatId]?.skippedTo, [threadKey]: sequence } }),
    updateReadTo: (chatId, readTo) => change(chatId, { readTo }),
  };
});

/** Returns what was seen in a chat above its own read mark. */
export const seenAboveReadMark = (chatId: string) =>
  new Set(useBotThreadReadStore.getState().byChat[chatId]?.seen);

/** Returns whether a message was seen, in its thread or because the whole chat was read up to it. */
export const wasSeen = ({ sequence }: MessageRow, { readTo, seen }: ThreadReadMarks): boolean =>
  !sequence || BigInt(sequence) <= readTo || seen.has(BigInt(sequence));
