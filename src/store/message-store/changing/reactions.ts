import { removeMessageReaction, setMessageReaction } from '@/api/messages-api';
import { perAccount } from '@/core/account-store';
import { LateAnswerError, ownUserId } from '@/core/this-account';
import { type Change, noteChange } from '@/messaging/pending-operations';
import type { MessageReaction } from '@/model/types/messages';
import { onServerEvent } from '@/session/server-events';
import {
  getReactionsForMessages,
  removeLocalReaction,
  replaceReactionsForMessage,
  setLocalReaction,
} from '@/storage/messages';
import { sendInOrder } from './own-changes';

/** Rejects with the server's error when the server refuses. */
export const setReaction = (
  conversationId: string,
  messageId: string,
  emoji: string,
  attachmentId?: string | null,
): Promise<void> =>
  changeReaction({
    conversationId,
    messageId,
    attachmentId,
    toNote: { kind: 'reaction_set', payload: { emoji, attachmentId } },
    changeLocally: (userId) => setLocalReaction(messageId, userId, emoji, attachmentId ?? undefined),
    request: () => setMessageReaction(conversationId, messageId, emoji, attachmentId ?? undefined),
  });

export const clearReaction = (
  conversationId: string,
  messageId: string,
  attachmentId?: string | null,
): Promise<void> =>
  changeReaction({
    conversationId,
    messageId,
    attachmentId,
    toNote: { kind: 'reaction_clear', payload: { attachmentId } },
    changeLocally: (userId) => removeLocalReaction(messageId, userId, attachmentId ?? undefined),
    request: async () => {
      await removeMessageReaction(conversationId, messageId, attachmentId ?? undefined);
      return null;
    },
  });

/** The latest change of each message's reactions; an answer to an older one shows what is over. */
const latestChanges = perAccount(() => ({
  any: new Map<string, object>(),
  /** To the message as a whole, to one file or to one option: only the latest of these may wait or be taken back. */
  ofKey: new Map<string, object>(),
}));

// Whoever reacts makes the answers on their way out of date: they may have been written before.
onServerEvent('message.reaction_changed', ({ messageId }) => void latestChanges().any.delete(messageId));

interface ReactionChange {
  conversationId: string;
  messageId: string;
  attachmentId: string | null | undefined;
  toNote: Pick<Change, 'kind' | 'payload'>;
  changeLocally(userId: string): Promise<void>;
  /** Answers all reactions of the message, if the server tells them. */
  request(): Promise<MessageReaction[] | null>;
}

/** Only the user's own: others may have reacted meanwhile. */
async function putBack(
  messageId: string,
  userId: string,
  attachmentId: string | undefined,
  before: MessageReaction[],
) {
  const own = before.find(
    (reaction) => reaction.userId === userId && (reaction.attachmentId ?? undefined) === attachmentId,
  );
  if (own) await setLocalReaction(messageId, userId, own.emoji, attachmentId);
  else await removeLocalReaction(messageId, userId, attachmentId);
}

async function changeReaction(change: ReactionChange): Promise<void> {
  const { conversationId, messageId, attachmentId, toNote, changeLocally, request } = change;
  const noted = noteChange({ ...toNote, conversationId, targetId: messageId });
  const before = (await getReactionsForMessages([messageId])).get(messageId) ?? [];
  const latest = latestChanges();
  latest.any.set(messageId, change);
  const key = `${messageId} ${attachmentId ?? ''}`;
  latest.ofKey.set(key, change);
  const userId = ownUserId();
  if (userId) await changeLocally(userId);
  try {
    const reactions = await sendInOrder(messageId, { noted, request });
    if (!reactions || latest.any.get(messageId) !== change) return;
    await replaceReactionsForMessage(messageId, reactions);
  } catch (error) {
    if (error instanceof LateAnswerError) return;
    if (latest.ofKey.get(key) === change && userId) {
      await putBack(messageId, userId, attachmentId ?? undefined, before);
    }
    throw error;
  }
}
