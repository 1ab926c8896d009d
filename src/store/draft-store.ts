import type { StateCreator } from 'zustand';
import { createAccountStore } from '@/core/account-store';
import { createListeners } from '@/tools/listeners';

/** The edited text of a scheduled message. */
export interface ScheduledMessageEdit {
  id: string;
  text: string;
  /** The text before the edit. */
  before: string;
  /** The topic in which the user is writing it. */
  threadId?: string;
}

interface DraftState {
  /**
   * Markup by place: a chat, or one of its topics. Places without a draft have no entry, and the newest draft
   * is last.
   */
  draftsByConversation: Readonly<Record<string, string>>;
  /** One per chat. */
  editsForLater: Readonly<Record<string, ScheduledMessageEdit>>;
  setDraft(place: string, text: string): void;
  setScheduledEdit(conversationId: string, edit: ScheduledMessageEdit | null): void;
  /** Turns the new text of a message that no longer exists into a draft, below the existing one. */
  moveScheduledEditToDraft(conversationId: string, messagesLeft: readonly string[]): void;
  /** Moves the drafts of topics that no longer exist to the general thread, below its own draft. */
  moveDraftsOfRemovedTopics(conversationId: string, topicsLeft: readonly string[]): void;
  /** Also clears the drafts of its topics and of scheduled messages. */
  clearDraft(conversationId: string): void;
}

export const isDraftKeyIn = (place: string, conversationId: string) =>
  place === conversationId || place.startsWith(`${conversationId}/`);

const cleared = createListeners<[conversationId: string]>();

/** Listeners run when a chat no longer exists, after its drafts were deleted. */
export const onDraftCleared = cleared.on;

export const draftKeyFor = (conversationId: string, topicId: string | null | undefined) =>
  topicId ? `${conversationId}/${topicId}` : conversationId;

/** The place of drafts for scheduled messages, which the chat does not show. */
export const scheduledDraftKeyFor = (conversationId: string, topicId?: string | null) =>
  draftKeyFor(`later:${conversationId}`, topicId);

const initialize: StateCreator<DraftState> = (set, get) => ({
  draftsByConversation: {},
  editsForLater: {},
  setDraft: (place, text) =>
    set((state) => {
      const { [place]: former = '', ...others } = state.draftsByConversation;
      if (former === text) return state;
      return { draftsByConversation: text ? { ...others, [place]: text } : others };
    }),
  setScheduledEdit: (conversationId, edit) =>
    set((state) => {
      const { [conversationId]: former = null, ...others } = state.editsForLater;
      if (former === edit) return state;
      return { editsForLater: edit ? { ...others, [conversationId]: edit } : others };
    }),
  moveScheduledEditToDraft(conversationId, messagesLeft) {
    const { editsForLater, draftsByConversation, setScheduledEdit, setDraft } = get();
    const edit = editsForLater[conversationId];
    if (!edit || messagesLeft.includes(edit.id)) return;
    setScheduledEdit(conversationId, null);
    const place = scheduledDraftKeyFor(conversationId, edit.threadId);
    const isNew = edit.text !== edit.before;
    if (isNew) setDraft(place, [draftsByConversation[place], edit.text].filter(Boolean).join('\n'));
  },
  moveDraftsOfRemovedTopics(conversationId, topicsLeft) {
    const edit = get().editsForLater[conversationId];
    if (edit?.threadId && !topicsLeft.includes(edit.threadId)) {
      get().setScheduledEdit(conversationId, { ...edit, threadId: undefined });
    }
    for (const general of [conversationId, scheduledDraftKeyFor(conversationId)]) {
      const places = [general, ...topicsLeft.map((id) => draftKeyFor(general, id))];
      set((state) => {
        const drafts = Object.entries(state.draftsByConversation);
        const homeless = drafts.filter(([place]) => isDraftKeyIn(place, general) && !places.includes(place));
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
    get().setScheduledEdit(conversationId, null);
    set((state) => {
      const drafts = Object.entries(state.draftsByConversation);
      const others = drafts.filter(
        ([place]) =>
          !isDraftKeyIn(place, conversationId) && !isDraftKeyIn(place, scheduledDraftKeyFor(conversationId)),
      );
      return others.length === drafts.length ? state : { draftsByConversation: Object.fromEntries(others) };
    });
    cleared.emit(conversationId);
  },
});

/** Text that was typed but not sent, kept as long as the app runs or the browser tab lives. */
export const useDraftStore = createAccountStore(initialize, {
  keep: ['draftsByConversation', 'editsForLater'],
  reload: { name: 'drafts', fields: ['draftsByConversation', 'editsForLater'] },
});

/** Returns the newest draft in the chat, or an empty string. */
export const newestDraftIn = ({ draftsByConversation }: DraftState, conversationId: string): string =>
  Object.entries(draftsByConversation).findLast(([place]) => isDraftKeyIn(place, conversationId))?.[1] ?? '';
