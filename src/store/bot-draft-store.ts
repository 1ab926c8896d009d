import { createAccountStore, perWorld } from '@/core/account-store';
import type { BotDraftNotice } from '@/model/server-events';
import { onServerEvent } from '@/session/server-events';

/** A bot that has been silent for so long will not finish this reply. */
const DRAFT_TIMEOUT_MS = 30_000;

/** A bot's reply while it is still being written. */
export interface BotDraft {
  senderId: string;
  draftId: string;
  threadId: string | null;
  /** The whole text so far. */
  text: string;
}

interface BotDraftState {
  /** In the order of their first arrival. */
  draftsByConversation: Record<string, BotDraft[]>;
  setDraft(notice: BotDraftNotice): void;
  /** The bot's finished message is there. */
  clearSender(conversationId: string, senderId: string): void;
}

const NO_DRAFTS: BotDraft[] = [];
const worldTimers = perWorld(
  () => new Map<string, ReturnType<typeof setTimeout>>(),
  (timers) => timers.forEach(clearTimeout),
);

function timerKey(conversationId: string, draft: Pick<BotDraft, 'senderId' | 'draftId'>) {
  return `${conversationId}|${draft.senderId}|${draft.draftId}`;
}

function stopTimer(key: string) {
  clearTimeout(worldTimers().get(key));
  worldTimers().delete(key);
}

export const useBotDraftStore = createAccountStore<BotDraftState>((set) => {
  const remove = (conversationId: string, isGone: (draft: BotDraft) => boolean) =>
    set((state) => {
      const drafts = state.draftsByConversation[conversationId] ?? NO_DRAFTS;
      const gone = drafts.filter(isGone);
      if (gone.length === 0) return state;
      for (const draft of gone) stopTimer(timerKey(conversationId, draft));
      const left = drafts.filter((draft) => !gone.includes(draft));
      return { draftsByConversation: { ...state.draftsByConversation, [conversationId]: left } };
    });

  return {
    draftsByConversation: {},

    setDraft({ conversationId, senderId, draftId, threadId = null, text }) {
      const isSame = (draft: BotDraft) => draft.senderId === senderId && draft.draftId === draftId;
      if (!text) {
        remove(conversationId, isSame);
        return;
      }
      const draft: BotDraft = { senderId, draftId, threadId, text };
      const key = timerKey(conversationId, draft);
      stopTimer(key);
      worldTimers().set(
        key,
        setTimeout(() => remove(conversationId, isSame), DRAFT_TIMEOUT_MS),
      );
      set((state) => {
        const drafts = state.draftsByConversation[conversationId] ?? NO_DRAFTS;
        const next = drafts.some(isSame)
          ? drafts.map((known) => (isSame(known) ? draft : known))
          : [...drafts, draft];
        return { draftsByConversation: { ...state.draftsByConversation, [conversationId]: next } };
      });
    },

    clearSender: (conversationId, senderId) => remove(conversationId, (draft) => draft.senderId === senderId),
  };
});

export function useBotDraftsFor(conversationId: string): BotDraft[] {
  return useBotDraftStore((state) => state.draftsByConversation[conversationId]) ?? NO_DRAFTS;
}

onServerEvent('message.draft', (notice) => useBotDraftStore.getState().setDraft(notice));
// The message is what its sender was writing.
onServerEvent('message.new', ({ conversationId, message: { senderId } }) => {
  if (senderId) useBotDraftStore.getState().clearSender(conversationId, senderId);
});
