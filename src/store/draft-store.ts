import type { StateCreator } from 'zustand';
import { createAccountStore } from '@/core/account-store';

interface DraftState {
  /** Markup by chat; chats without a draft have no entry. */
  draftsByConversation: Readonly<Record<string, string>>;
  setDraft(conversationId: string, text: string): void;
  clearDraft(conversationId: string): void;
}

const initialize: StateCreator<DraftState> = (set, get) => ({
  draftsByConversation: {},
  setDraft: (conversationId, text) => {
    if (!text) return get().clearDraft(conversationId);
    set((state) => {
      if (state.draftsByConversation[conversationId] === text) return state;
      return { draftsByConversation: { ...state.draftsByConversation, [conversationId]: text } };
    });
  },
  clearDraft: (conversationId) =>
    set((state) => {
      if (!(conversationId in state.draftsByConversation)) return state;
      const { [conversationId]: _sent, ...others } = state.draftsByConversation;
      return { draftsByConversation: others };
    }),
});

/** What was typed and not sent, for as long as the app runs. */
export const useDraftStore = createAccountStore(initialize, { keep: ['draftsByConversation'] });
