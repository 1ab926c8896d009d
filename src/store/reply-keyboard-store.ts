import { createAccountStore } from '@/core/account-store';
import { createAccountCheck } from '@/core/current-account';
import type { ReplyKeyboard } from '@/model/contents/bot-markup';
import { asObject } from '@/model/contents/values';
import { getSavedReplyKeyboards, saveReplyKeyboards } from '@/storage/ui-state';

const SAVE_DELAY_MS = 1500;

export interface CachedReplyKeyboard {
  /** Identifies the message that contained it. */
  key: string;
  keyboard: ReplyKeyboard;
}

interface ReplyKeyboardState {
  byChat: Readonly<Record<string, CachedReplyKeyboard>>;
  /** Null if the chat no longer has one. */
  rememberReplyKeyboard(chatId: string, cached: CachedReplyKeyboard | null): void;
}

/** The latest reply keyboard in each chat: the message that contained it may be far back in the history. */
export const useReplyKeyboardStore = createAccountStore<ReplyKeyboardState>(
  (set, get) => {
    let saveTimer: ReturnType<typeof setTimeout> | undefined;

    function saveDebounced() {
      clearTimeout(saveTimer);
      const isSameAccount = createAccountCheck();
      saveTimer = setTimeout(() => {
        // If this fails, they can be restored from the messages.
        if (isSameAccount()) saveReplyKeyboards(JSON.stringify(get().byChat)).catch(() => {});
      }, SAVE_DELAY_MS);
    }

    return {
      byChat: {},

      rememberReplyKeyboard(chatId, cached) {
        const { [chatId]: previous, ...others } = get().byChat;
        if (previous?.key === cached?.key) return;
        set({ byChat: cached ? { ...others, [chatId]: cached } : others });
        saveDebounced();
      },
    };
  },
  {
    async load({ setState }) {
      const saved = asObject(JSON.parse((await getSavedReplyKeyboards()) ?? '{}')) ?? {};
      const keyboards = Object.entries(saved).filter(([, value]) => {
        const keyboard = asObject(asObject(value)?.keyboard);
        return Array.isArray(keyboard?.rows);
      }) as [string, CachedReplyKeyboard][];
      // Keyboards from messages received in the meantime are newer.
      setState(({ byChat }) => ({ byChat: { ...Object.fromEntries(keyboards), ...byChat } }));
    },
  },
);
