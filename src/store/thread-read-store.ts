import { createAccountStore } from '@/core/account-store';
import type { MessageRow } from '@/model/types/timeline';

/** The key of messages that belong to no known thread. */
export const MAIN_THREAD_KEY = 'main';

/** How far the threads of one chat were read. All are sequences. */
export interface ThreadReadMarks {
  /** The chat's own mark: what it covers is read in every thread. */
  readTo: bigint;
  /** What was seen above it, in its thread. */
  seen: ReadonlySet<bigint>;
  /** By thread, up to where he has done with it, also with what is still to be loaded. */
  doneTo?: Readonly<Record<string, bigint>>;
}

interface ThreadReadState {
  byChat: Readonly<Record<string, ThreadReadMarks>>;
  /** Once a chat: nothing can be marked before. */
  seed(chatId: string, readTo: bigint): void;
  markRead(chatId: string, seen: ReadonlySet<bigint>): void;
  finish(chatId: string, key: string, upTo: bigint): void;
  /** The chat's own mark has risen, here or on another device. */
  cover(chatId: string, readTo: bigint): void;
}

/**
 * The server keeps one read mark for a whole chat, which ends before the first message that waits in any thread. These
 * are for what was seen above it, and begin anew with each start.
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
    finish: (chatId, key, upTo) =>
      change(chatId, { doneTo: { ...get().byChat[chatId]?.doneTo, [key]: upTo } }),
    cover: (chatId, readTo) => change(chatId, { readTo }),
  };
});

/** Of one chat, above its own mark. */
export const seenAbove = (chatId: string) => new Set(useBotThreadReadStore.getState().byChat[chatId]?.seen);

/** Whether a message was seen, in its thread or because the whole chat was read up to it. */
export const wasSeen = ({ sequence }: MessageRow, { readTo, seen }: ThreadReadMarks): boolean =>
  !sequence || BigInt(sequence) <= readTo || seen.has(BigInt(sequence));
