import type { StateCreator } from 'zustand';
import { createAccountStore } from '@/core/account-store';
import { createListeners } from '@/tools/listeners';

/** The new text of a message that is to be sent later. */
export interface EditForLater {
  id: string;
  text: string;
  /** As it was when the change began. */
  before: string;
  /** The topic in which the user writes it. */
  threadId?: string;
}

interface DraftState {
  /** Markup by place: a chat, or a topic of it. Places without a draft have no entry, and the newest stands last. */
  draftsByConversation: Readonly<Record<string, string>>;
  /** One a chat. */
  editsForLater: Readonly<Record<string, EditForLater>>;
  setDraft(place: string, text: string): void;
  setEditForLater(conversationId: string, edit: EditForLater | null): void;
  /** The new text of a message that has gone goes on as one of its own, below what is written there. */
  leaveEditForLater(conversationId: string, messagesLeft: readonly string[]): void;
  /** What was begun in topics that are gone goes on in the general thread, below what stands there. */
  leaveTopics(conversationId: string, topicsLeft: readonly string[]): void;
  /** Those of its topics, and for later, too. */
  clearDraft(conversationId: string): void;
}

export const isIn = (place: string, conversationId: string) =>
  place === conversationId || place.startsWith(`${conversationId}/`);

const cleared = createListeners<[conversationId: string]>();

/** Told of a chat that is gone, with what was being written there. */
export const onDraftCleared = cleared.on;

export const placeIn = (conversationId: string, topicId: string | null | undefined) =>
  topicId ? `${conversationId}/${topicId}` : conversationId;

/** Of what is written to be sent later: the chat does not show it. */
export const placeForLater = (conversationId: string, topicId?: string | null) =>
  placeIn(`later:${conversationId}`, topicId);

const initialize: StateCreator<DraftState> = (set, get) => ({
  draftsByConversation: {},
  editsForLater: {},
  setDraft: (place, text) =>
    set((state) => {
      const { [place]: former = '', ...others } = state.draftsByConversation;
      if (former === text) return state;
      return { draftsByConversation: text ? { ...others, [place]: text } : others };
    }),
  setEditForLater: (conversationId, edit) =>
    set((state) => {
      const { [conversationId]: former = null, ...others } = state.editsForLater;
      if (former === edit) return state;
      return { editsForLater: edit ? { ...others, [conversationId]: edit } : others };
    }),
  leaveEditForLater(conversationId, messagesLeft) {
    const { editsForLater, draftsByConversation, setEditForLater, setDraft } = get();
    const edit = editsForLater[conversationId];
    if (!edit || messagesLeft.includes(edit.id)) return;
    setEditForLater(conversationId, null);
    const place = placeForLater(conversationId, edit.threadId);
    const isNew = edit.text !== edit.before;
    if (isNew) setDraft(place, [draftsByConversation[place], edit.text].filter(Boolean).join('\n'));
  },
  leaveTopics(conversationId, topicsLeft) {
    const edit = get().editsForLater[conversationId];
    if (edit?.threadId && !topicsLeft.includes(edit.threadId)) {
      get().setEditForLater(conversationId, { ...edit, threadId: undefined });
    }
    for (const general of [conversationId, placeForLater(conversationId)]) {
      const places = [general, ...topicsLeft.map((id) => placeIn(general, id))];
      set((state) => {
        const drafts = Object.entries(state.draftsByConversation);
        const homeless = drafts.filter(([place]) => isIn(place, general) && !places.includes(place));
        if (homeless.length === 0) return state;
        const others = drafts.filter(
          ([place]) => place !== general && !homeless.some(([gone]) => gone === place),
        );
        const texts = [state.draftsByConversation[general], ...homeless.map(([, text]) => text)];
        return {
          draftsByConversation: {
            ...Object.fromEntries(others),
            [general]: texts.filter(Boolean).join('\n'),
          },
        };
      });
    }
  },
  clearDraft(conversationId) {
    get().setEditForLater(conversationId, null);
    set((state) => {
      const drafts = Object.entries(state.draftsByConversation);
      const others = drafts.filter(
        ([place]) => !isIn(place, conversationId) && !isIn(place, placeForLater(conversationId)),
      );
      return others.length === drafts.length ? state : { draftsByConversation: Object.fromEntries(others) };
    });
    cleared.tell(conversationId);
  },
});

/** What was typed and not sent, for as long as the app runs, or the browser tab lives. */
export const useDraftStore = createAccountStore(initialize, {
  keep: ['draftsByConversation', 'editsForLater'],
  reload: { name: 'drafts', fields: ['draftsByConversation', 'editsForLater'] },
});

/** The newest one in the chat, empty without any. */
export const draftIn = ({ draftsByConversation }: DraftState, conversationId: string): string =>
  Object.entries(draftsByConversation).findLast(([place]) => isIn(place, conversationId))?.[1] ?? '';
