import { createAccountStore, perAccountAndMode } from '@/core/account-store';
import { serverNow } from '@/core/clock';
import { contentFields } from '@/model/message-content';
import { PLAIN_ROW } from '@/model/plain-row';
import type { BotDraftEvent } from '@/model/server-events';
import type { MessageRow } from '@/model/types/timeline';
import { onChannelEvent, onServerEvent } from '@/session/server-events';

/** A bot that has been silent for this long will not finish its reply. */
const DRAFT_TIMEOUT_MS = 30_000;
/** How long a finished draft waits for its message, which is decrypted and stored before it is displayed. */
const FINISHED_DRAFT_TIMEOUT_MS = 3000;

/** A bot's reply while it is still being written. */
export interface BotDraft {
  /** Represents the draft among the messages. Stays the same object while the text grows. */
  row: MessageRow;
  /** The whole text so far. */
  text: string;
  /** The finished message. The draft keeps its place until that message is displayed. */
  messageId: string | null;
}

interface BotDraftState {
  /** In order of first arrival. */
  draftsByConversation: Record<string, BotDraft[]>;
  setDraft(event: BotDraftEvent): void;
  /** Called when the bot's finished message is about to be displayed. */
  finish(conversationId: string, senderId: string, messageId: string): void;
  dropUnfinished(): void;
}

const NO_DRAFTS: BotDraft[] = [];
/** By chat and draft. */
const getTimers = perAccountAndMode(
  () => new Map<string, ReturnType<typeof setTimeout>>(),
  (timers) => timers.forEach(clearTimeout),
);

/** Keys of finished drafts by message ID: each message keeps the position of its draft. */
const getFinishedDraftKeys = perAccountAndMode(() => new Map<string, string>());
export const botDraftKeyOf = (messageId: string) => getFinishedDraftKeys().get(messageId);

/**
 * Called when a draft continues although a message seemed to complete it: that message was a separate one.
 */
function releaseKey(draftKey: string) {
  for (const [messageId, key] of getFinishedDraftKeys())
    if (key === draftKey) getFinishedDraftKeys().delete(messageId);
}

const keyOf = ({ senderId, draftId }: BotDraftEvent) => `${senderId}:${draftId}`;

const rowOf = (event: BotDraftEvent): MessageRow => ({
  ...PLAIN_ROW,
  ...contentFields(null),
  key: keyOf(event),
  messageId: null,
  clientMessageId: null,
  sequence: null,
  senderId: event.senderId,
  isOwn: false,
  createdAt: new Date(serverNow()).toISOString(),
  threadId: event.threadId ?? null,
  sendStatus: 'writing',
});

export const useBotDraftStore = createAccountStore<BotDraftState>((set, get) => {
  const draftsOf = (conversationId: string) => get().draftsByConversation[conversationId] ?? NO_DRAFTS;
  const replace = (conversationId: string, drafts: BotDraft[]) =>
    set((state) => ({ draftsByConversation: { ...state.draftsByConversation, [conversationId]: drafts } }));

  const timerKeyOf = (conversationId: string, { row }: BotDraft) => `${conversationId}|${row.key}`;

  const stopTimer = (conversationId: string, draft: BotDraft) => {
    const timerKey = timerKeyOf(conversationId, draft);
    clearTimeout(getTimers().get(timerKey));
    getTimers().delete(timerKey);
  };

  const remove = (conversationId: string, shouldRemove: (draft: BotDraft) => boolean) => {
    const drafts = draftsOf(conversationId);
    const remaining = drafts.filter((draft) => !shouldRemove(draft));
    if (remaining.length === drafts.length) return;
    for (const draft of drafts) if (!remaining.includes(draft)) stopTimer(conversationId, draft);
    replace(conversationId, remaining);
  };

  /** Adds or replaces a draft, and removes it after `timeoutMs`. */
  const put = (conversationId: string, draft: BotDraft, timeoutMs: number) => {
    const isSame = ({ row }: BotDraft) => row.key === draft.row.key;
    stopTimer(conversationId, draft);
    const timer = setTimeout(() => remove(conversationId, isSame), timeoutMs);
    getTimers().set(timerKeyOf(conversationId, draft), timer);
    const drafts = draftsOf(conversationId);
    const isUpdate = drafts.some(isSame);
    replace(
      conversationId,
      isUpdate ? drafts.map((other) => (isSame(other) ? draft : other)) : [...drafts, draft],
    );
  };

  return {
    draftsByConversation: {},

    setDraft(event) {
      const { conversationId, text } = event;
      const isSame = ({ row }: BotDraft) => row.key === keyOf(event);
      if (!text) return remove(conversationId, isSame);
      const previous = draftsOf(conversationId).find(isSame);
      if (!previous || previous.messageId) releaseKey(keyOf(event));
      const row = previous?.row ?? rowOf(event);
      put(conversationId, { row, text, messageId: null }, DRAFT_TIMEOUT_MS);
    },

    dropUnfinished() {
      for (const id of Object.keys(get().draftsByConversation)) remove(id, ({ messageId }) => !messageId);
    },

    finish(conversationId, senderId, messageId) {
      const isUnfinished = (draft: BotDraft) => draft.row.senderId === senderId && !draft.messageId;
      const draft = draftsOf(conversationId).find(isUnfinished);
      if (!draft) return;
      remove(conversationId, (other) => isUnfinished(other) && other !== draft);
      getFinishedDraftKeys().set(messageId, draft.row.key);
      put(conversationId, { ...draft, messageId }, FINISHED_DRAFT_TIMEOUT_MS);
    },
  };
});

// Messages that arrived while the channel was down have not finished any draft. A bot that is still writing
// sends its whole text again.
onChannelEvent('connected', () => useBotDraftStore.getState().dropUnfinished());
onServerEvent('message.draft', (event) => useBotDraftStore.getState().setDraft(event));
// The message completes its sender's draft.
onServerEvent('message.new', ({ conversationId, message: { id, senderId } }) => {
  if (senderId) useBotDraftStore.getState().finish(conversationId, senderId, id);
});
