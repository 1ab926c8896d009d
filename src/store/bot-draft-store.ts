import { createAccountStore, perWorld } from '@/core/account-store';
import { serverNow } from '@/core/clock';
import { contentFields } from '@/model/message-content';
import { PLAIN_ROW } from '@/model/plain-row';
import type { BotDraftNotice } from '@/model/server-events';
import type { MessageRow } from '@/model/types/timeline';
import { onChannelEvent, onServerEvent } from '@/session/server-events';

/** A bot that has been silent for so long will not finish this reply. */
const DRAFT_TIMEOUT_MS = 30_000;
/** The finished message is opened and stored first. */
const HAND_OVER_MS = 3000;

/** A bot's reply while it is still being written. */
export interface BotDraft {
  /** Stands for it among the messages, the same object while the text grows. */
  row: MessageRow;
  /** The whole text so far. */
  text: string;
  /** The finished message. The draft holds its place until it is shown. */
  messageId: string | null;
}

interface BotDraftState {
  /** In the order of their first arrival. */
  draftsByConversation: Record<string, BotDraft[]>;
  setDraft(notice: BotDraftNotice): void;
  /** The bot's finished message is on its way to the screen. */
  finish(conversationId: string, senderId: string, messageId: string): void;
  dropUnfinished(): void;
}

const NO_DRAFTS: BotDraft[] = [];
/** By chat and draft. */
const worldTimers = perWorld(
  () => new Map<string, ReturnType<typeof setTimeout>>(),
  (timers) => timers.forEach(clearTimeout),
);

/** The keys of drafts, by the messages that they have become: these stay in their places. */
const keysOfFinished = perWorld(() => new Map<string, string>());
export const draftKeyOf = (messageId: string) => keysOfFinished().get(messageId);

/** A bot may say something else while it writes: that message is none of its draft's, which goes on. */
function releaseKey(draftKey: string) {
  for (const [messageId, key] of keysOfFinished()) if (key === draftKey) keysOfFinished().delete(messageId);
}

const keyOf = ({ senderId, draftId }: BotDraftNotice) => `${senderId}:${draftId}`;

const rowOf = (notice: BotDraftNotice): MessageRow => ({
  ...PLAIN_ROW,
  ...contentFields(null),
  key: keyOf(notice),
  messageId: null,
  clientMessageId: null,
  sequence: null,
  senderId: notice.senderId,
  isOwn: false,
  createdAt: new Date(serverNow()).toISOString(),
  threadId: notice.threadId ?? null,
  sendStatus: 'writing',
});

export const useBotDraftStore = createAccountStore<BotDraftState>((set, get) => {
  const draftsOf = (conversationId: string) => get().draftsByConversation[conversationId] ?? NO_DRAFTS;
  const replace = (conversationId: string, drafts: BotDraft[]) =>
    set((state) => ({ draftsByConversation: { ...state.draftsByConversation, [conversationId]: drafts } }));

  const stopTimer = (conversationId: string, { row }: BotDraft) => {
    const name = `${conversationId}|${row.key}`;
    clearTimeout(worldTimers().get(name));
    worldTimers().delete(name);
    return name;
  };

  const remove = (conversationId: string, isGone: (draft: BotDraft) => boolean) => {
    const drafts = draftsOf(conversationId);
    const left = drafts.filter((draft) => !isGone(draft));
    if (left.length === drafts.length) return;
    for (const draft of drafts) if (!left.includes(draft)) stopTimer(conversationId, draft);
    replace(conversationId, left);
  };

  /** In the place of what it was before, for a while. */
  const put = (conversationId: string, draft: BotDraft, staysMs: number) => {
    const isSame = ({ row }: BotDraft) => row.key === draft.row.key;
    const timer = setTimeout(() => remove(conversationId, isSame), staysMs);
    worldTimers().set(stopTimer(conversationId, draft), timer);
    const drafts = draftsOf(conversationId);
    const isKnown = drafts.some(isSame);
    replace(
      conversationId,
      isKnown ? drafts.map((known) => (isSame(known) ? draft : known)) : [...drafts, draft],
    );
  };

  return {
    draftsByConversation: {},

    setDraft(notice) {
      const { conversationId, text } = notice;
      const isSame = ({ row }: BotDraft) => row.key === keyOf(notice);
      if (!text) return remove(conversationId, isSame);
      const known = draftsOf(conversationId).find(isSame);
      if (!known || known.messageId) releaseKey(keyOf(notice));
      const row = known?.row ?? rowOf(notice);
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
      keysOfFinished().set(messageId, draft.row.key);
      put(conversationId, { ...draft, messageId }, HAND_OVER_MS);
    },
  };
});

// A message that came while the channel was away has ended none of them. Who still writes sends his whole text again.
onChannelEvent('connected', () => useBotDraftStore.getState().dropUnfinished());
onServerEvent('message.draft', (notice) => useBotDraftStore.getState().setDraft(notice));
// The message is what its sender was writing.
onServerEvent('message.new', ({ conversationId, message: { id, senderId } }) => {
  if (senderId) useBotDraftStore.getState().finish(conversationId, senderId, id);
});
