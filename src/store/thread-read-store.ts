import { createAccountStore } from '@/core/account-store';

/** The key of messages that belong to no known thread or topic. */
export const MAIN_THREAD_KEY = 'main';

/** How far the threads of one chat were read. Times are milliseconds. */
export interface ThreadReadMarks {
  /** Whatever came until then counts as read in every thread. */
  base: number;
  byKey: Readonly<Record<string, number>>;
}

interface ThreadReadState {
  byChat: Readonly<Record<string, ThreadReadMarks>>;
  /** Once a chat: nothing can be marked before. */
  seed(chatId: string, base: number): void;
  markRead(chatId: string, key: string, time: number): void;
}

/** The server keeps one read mark for a whole chat. These are for its threads, and begin anew with each start. */
export const useBotThreadReadStore = createAccountStore<ThreadReadState>((set, get) => ({
  byChat: {},
  seed(chatId, base) {
    const { byChat } = get();
    if (!byChat[chatId]) set({ byChat: { ...byChat, [chatId]: { base, byKey: {} } } });
  },
  markRead(chatId, key, time) {
    const { byChat } = get();
    const marks = byChat[chatId];
    if (!marks || (marks.byKey[key] ?? marks.base) >= time) return;
    set({ byChat: { ...byChat, [chatId]: { ...marks, byKey: { ...marks.byKey, [key]: time } } } });
  },
}));
