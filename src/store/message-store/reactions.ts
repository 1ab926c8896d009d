import { removeMessageReaction, setMessageReaction } from '@/api/messages-api';
import { perAccount } from '@/core/account-store';
import { LateAnswerError, ownUserId } from '@/core/this-account';
import { queueReactionClear, queueReactionSet } from '@/messaging/pending-operations';
import type { MessageReaction } from '@/model/types/messages';
import { isRetriableRequestFailure } from '@/session/api-client';
import {
  getReactionsForMessages,
  removeLocalReaction,
  replaceReactionsForMessage,
  setLocalReaction,
} from '@/storage/messages';
import type { PendingOperation } from '@/storage/types';
import { sendInOrder } from './own-changes';
import { updateRow } from './timelines';

export async function showStoredReactions(conversationId: string, messageId: string): Promise<void> {
  const reactions = (await getReactionsForMessages([messageId])).get(messageId) ?? [];
  updateRow(conversationId, messageId, { reactions });
}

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
    changeLocally: (userId) => setLocalReaction(messageId, userId, emoji, attachmentId ?? undefined),
    request: () => setMessageReaction(conversationId, messageId, emoji, attachmentId ?? undefined),
    queue: () => queueReactionSet(conversationId, messageId, emoji),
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
    changeLocally: (userId) => removeLocalReaction(messageId, userId, attachmentId ?? undefined),
    request: async () => {
      await removeMessageReaction(conversationId, messageId, attachmentId ?? undefined);
      return null;
    },
    queue: () => queueReactionClear(conversationId, messageId),
  });

/** The latest change of each message's reactions; an answer to an older one shows what is over. */
const latestChanges = perAccount(() => ({
  any: new Map<string, object>(),
  /** To the message as a whole: only the latest of these may have to wait for the server. */
  ofMessage: new Map<string, object>(),
}));

interface ReactionChange {
  conversationId: string;
  messageId: string;
  attachmentId: string | null | undefined;
  changeLocally(userId: string): Promise<void>;
  /** Answers all reactions of the message, if the server tells them. */
  request(): Promise<MessageReaction[] | null>;
  queue(): Promise<void>;
}

async function changeReaction(change: ReactionChange): Promise<void> {
  const { conversationId, messageId, attachmentId, changeLocally, request, queue } = change;
  const before = (await getReactionsForMessages([messageId])).get(messageId) ?? [];
  const latest = latestChanges();
  latest.any.set(messageId, change);
  if (!attachmentId) latest.ofMessage.set(messageId, change);
  const isLatest = () => latest.any.get(messageId) === change;
  const userId = ownUserId();
  if (userId) await changeLocally(userId);
  await showStoredReactions(conversationId, messageId);
  try {
    const replaced: PendingOperation['kind'][] = attachmentId ? [] : ['reaction_set', 'reaction_clear'];
    const reactions = await sendInOrder(messageId, replaced, request);
    if (!reactions || !isLatest()) return;
    await replaceReactionsForMessage(messageId, reactions);
    await showStoredReactions(conversationId, messageId);
  } catch (error) {
    if (error instanceof LateAnswerError) return;
    if (isRetriableRequestFailure(error)) {
      // Votes and reactions to single files stay on this device until the next reload.
      if (latest.ofMessage.get(messageId) === change) await queue();
      return;
    }
    if (isLatest()) {
      await replaceReactionsForMessage(messageId, before);
      await showStoredReactions(conversationId, messageId);
    }
    throw error;
  }
}
