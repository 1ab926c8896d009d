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
   * Markup by `draftKeyFor`: a chat, or one of its topics. Keys without a draft have no entry, and the newest
   * draft is last.
   */
  draftsByConversation: Readonly<Record<string, string>>;
  /** One per chat. */
  editsForLater: Readonly<Record<string, ScheduledMessageEdit>>;
  setDraft(key: string, text: string): void;
  setScheduledEdit(conversationId: string, edit: ScheduledMessageEdit | null): void;
  /** Turns the new text of a message that no longer exists into a draft, below the existing one. */
  moveScheduledEditToDraft(conversationId: string, remainingMessageIds: readonly string[]): void;
  /** Moves the drafts of topics that no longer exist to the general thread, below its own draft. */
  moveDraftsOfRemovedTopics(conversationId: string, remainingTopicIds: readonly string[]): void;
  /** Also clears the drafts of its topics and of scheduled messages. */
  clearDraft(conversationId: string): void;
}

export const isDraftKeyIn = (key: string, conversationId: string) =>
  key === conversationId || key.startsWith(`${conversationId}/`);

const clearedListeners = createListeners<[conversationId: string]>();

/** Listeners run when a chat no longer exists, after its drafts were deleted. */
export const onDraftCleared = clearedListeners.on;

export const draftKeyFor = (conversationId: string, topicId: string | null | undefined) =>
  topicId ? `${conversationId}/${topicId}` : conversationId;

/** Returns the key of drafts for scheduled messages, which the chat does not show. */
export const scheduledDraftKeyFor = (conversationId: string, topicId?: string | null) =>
  draftKeyFor(`later:${conversationId}`, topicId);

const initialize: StateCreator<DraftState> = (set, get) => ({
  draftsByConversation: {},
  editsForLater: {},
  setDraft: (key, text) =>
    set((state) => {
      const { [key]: previous = '', ...others } = state.draftsByConversation;
      if (previous === text) return state;
      return { draftsByConversation: text ? { ...others, [key]: text } : others };
    }),
  setScheduledEdit: (conversationId, edit) =>
    set((state) => {
      const { [conversationId]: previous = null, ...others } = state.editsForLater;
      if (previous === edit) return state;
      return { editsForLater: edit ? { ...others, [conversationId]: edit } : others };
    }),
  moveScheduledEditToDraft(conversationId, remainingMessageIds) {
    const { editsForLater, draftsByConversation, setScheduledEdit, setDraft } = get();
    const edit = editsForLater[conversationId];
    if (!edit || remainingMessageIds.includes(edit.id)) return;
    setScheduledEdit(conversationId, null);
    const key = scheduledDraftKeyFor(conversationId, edit.threadId);
    const isChanged = edit.text !== edit.before;
    if (isChanged) setDraft(key, [draftsByConversation[key], edit.text].filter(Boolean).join('\n'));
  },
  moveDraftsOfRemovedTopics(conversationId, remainingTopicIds) {
    const edit = get().editsForLater[conversationId];
    if (edit?.threadId && !remainingTopicIds.includes(edit.threadId)) {
      get().setScheduledEdit(conversationId, { ...edit, threadId: undefined });
    }
    for (const generalKey of [conversationId, scheduledDraftKeyFor(conversationId)]) {
      const remainingKeys = [generalKey, ...remainingTopicIds.map((id) => draftKeyFor(generalKey, id))];
      const isOrphaned = (key: string) => isDraftKeyIn(key, generalKey) && !remainingKeys.includes(key);
      set((state) => {
        const drafts = Object.entries(state.draftsByConversation);
        const orphaned = drafts.filter(([key]) => isOrphaned(key));
        if (orphaned.length === 0) return state;
        const others = drafts.filter(([key]) => key !== generalKey && !isOrphaned(key));
        const texts = [state.draftsByConversation[generalKey], ...orphaned.map(([, text]) => text)];
        return {
          draftsByConversation: {
            ...Object.fromEntries(others),
            [generalKey]: texts.filter(Boolean).join('\n'),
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
        ([key]) =>
          !isDraftKeyIn(key, conversationId) && !isDraftKeyIn(key, scheduledDraftKeyFor(conversationId)),
      );
      return others.length === drafts.length ? state : { draftsByConversation: Object.fromEntries(others) };
    });
    clearedListeners.emit(conversationId);
  },
});

/** Text that was typed but not sent, kept as long as the app runs or the browser tab lives. */
export const useDraftStore = createAccountStore(initialize, {
  restoreAfterDecoyMode: ['draftsByConversation', 'editsForLater'],
  restoreAfterReload: { name: 'drafts', fields: ['draftsByConversation', 'editsForLater'] },
});

/** Returns the newest draft in the chat, or an empty string. */
export const newestDraftIn = ({ draftsByConversation }: DraftState, conversationId: string): string =>
  Object.entries(draftsByConversation).findLast(([key]) => isDraftKeyIn(key, conversationId))?.[1] ?? '';
