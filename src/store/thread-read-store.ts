import { createAccountStore } from '@/core/account-store';

/** The key of messages that belong to no known thread or topic. */
export const MAIN_THREAD_KEY = 'main';

/** How far the threads of one chat were read. Times are milliseconds. */
export interface ThreadReadMarks {
  /** Whatever came until then counts as read in every thread. */
  base: number;
  byKey: Readonly<Record<string, number>>;
  /** The chat's own mark, a sequence, once it is known: what it covers is read in every thread, too. */
  readTo?: bigint;
  ahead?: SeenAhead;
}

/** What was seen in its thread, above the chat's own mark. */
export interface SeenAhead {
  count: number;
  /** So many messages were above the mark, seen and unseen. */
  of: number;
  /** Sequences of both, as far as nothing can be missing between the mark and them. */
  seen: readonly bigint[];
  unseen: readonly bigint[];
}

interface ThreadReadState {
  byChat: Readonly<Record<string, ThreadReadMarks>>;
  /** Once a chat: nothing can be marked before. */
  seed(chatId: string, base: number): void;
  markRead(chatId: string, key: string, time: number): void;
  /** The chat's own mark has risen, here or on another device. */
  cover(chatId: string, readTo: bigint): void;
  setAhead(chatId: string, ahead: SeenAhead | undefined): void;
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
    seed(chatId, base) {
      const { byChat } = get();
      if (!byChat[chatId]) set({ byChat: { ...byChat, [chatId]: { base, byKey: {} } } });
    },
    markRead(chatId, key, time) {
      const marks = get().byChat[chatId];
      if (!marks || (marks.byKey[key] ?? marks.base) >= time) return;
      change(chatId, { byKey: { ...marks.byKey, [key]: time } });
    },
    cover(chatId, readTo) {
      const marks = get().byChat[chatId];
      if (readTo > (marks?.readTo ?? -1n)) change(chatId, { readTo, ahead: aheadOf(readTo, marks?.ahead) });
    },
    setAhead(chatId, ahead) {
      if (ahead || get().byChat[chatId]?.ahead) change(chatId, { ahead });
    },
  };
});

/** What is left of it above a mark that has risen. */
function aheadOf(readTo: bigint, before: SeenAhead | undefined): SeenAhead | undefined {
  const [seen = [], unseen = []] = [before?.seen, before?.unseen].map((positions) =>
    positions?.filter((position) => position > readTo),
  );
  if (!before || seen.length === 0) return undefined;
  const covered = before.seen.length + before.unseen.length - seen.length - unseen.length;
  return { count: seen.length, of: before.of - covered, seen, unseen };
}

/** The messages of a chat that nobody has seen, also not in one of its threads. What has changed since counts whole. */
export const unseenOf = (unreadCount: number, { ahead }: Partial<ThreadReadMarks> = {}): number =>
  ahead && unreadCount >= ahead.of ? unreadCount - ahead.count : unreadCount;

/** Once the chat's mark stands there, it goes on over what was seen ahead of it. Null: it does not. */
export function readFurther(readTo: bigint, { ahead }: Partial<ThreadReadMarks> = {}): bigint | null {
  const next = ahead?.unseen.filter((position) => position > readTo).sort(ascending)[0];
  const joined = ahead?.seen.filter((position) => position > readTo && (!next || position < next));
  return joined?.sort(ascending).at(-1) ?? null;
}

const ascending = (one: bigint, other: bigint) => Number(one - other);
