import { removeMessageReaction, setMessageReaction } from '@/api/messages-api';
import { perAccount } from '@/core/account-store';
import { AccountChangedError, ownUserId } from '@/core/current-account';
import type { MessageReaction } from '@/model/types/messages';
import { onServerEvent } from '@/session/server-events';
import {
  getReactionsForMessages,
  removeLocalReaction,
  replaceReactionsForMessage,
  setLocalReaction,
} from '@/storage/messages';
import { queueAndShow, sendInOrder } from './own-changes';

/**
 * A reaction to the message as a whole, to one of its files or to an option of its poll. A null emoji removes
 * it.
 */
export interface ReactionChange {
  attachmentId?: string | null;
  emoji: string | null;
}

/**
 * Shows all steps immediately, and sends them one after another. The first step that fails also decides about
 * those after it: they wait with it, or fail without being sent. Each promise rejects with the server's error
 * if its step is refused.
 */
export function changeReactions(
  conversationId: string,
  messageId: string,
  steps: readonly ReactionChange[],
): Promise<void>[] {
  let failure: { error: unknown } | undefined;
  const sendStep = async ({ attachmentId, emoji }: ReactionChange) => {
    if (failure) throw failure.error;
    try {
      if (emoji) return await setMessageReaction(conversationId, messageId, emoji, attachmentId);
      await removeMessageReaction(conversationId, messageId, attachmentId);
      return null;
    } catch (error) {
      failure = { error };
      throw error;
    }
  };
  return steps.map((step) => changeReaction(conversationId, messageId, step, () => sendStep(step)));
}

export const setReaction = (
  conversationId: string,
  messageId: string,
  emoji: string,
  attachmentId?: string | null,
): Promise<void> => changeReactions(conversationId, messageId, [{ attachmentId, emoji }])[0]!;

export const clearReaction = (
  conversationId: string,
  messageId: string,
  attachmentId?: string | null,
): Promise<void> => changeReactions(conversationId, messageId, [{ attachmentId, emoji: null }])[0]!;

/** The latest change to each message's reactions: the response to an earlier one is outdated and ignored. */
const latestChanges = perAccount(() => ({
  ofMessage: new Map<string, object>(),
  /**
   * By target (the message as a whole, one file or one option): only the latest change to it may wait or be
   * undone.
   */
  ofTarget: new Map<string, object>(),
}));

// A response in flight may lack the reaction that this event reports, so it is ignored, too.
onServerEvent(
  'message.reaction_changed',
  ({ messageId }) => void latestChanges().ofMessage.delete(messageId),
);

const showStep = (messageId: string, userId: string, { attachmentId, emoji }: ReactionChange) =>
  emoji
    ? setLocalReaction(messageId, userId, emoji, attachmentId)
    : removeLocalReaction(messageId, userId, attachmentId);

/** `request` resolves with all reactions of the message, if the server returns them. */
async function changeReaction(
  conversationId: string,
  messageId: string,
  step: ReactionChange,
  request: () => Promise<MessageReaction[] | null>,
): Promise<void> {
  const { attachmentId = null, emoji } = step;
  const kind = emoji ? 'reaction_set' : 'reaction_clear';
  const change = { kind, conversationId, targetId: messageId, payload: { emoji, attachmentId } } as const;
  const latest = latestChanges();
  const key = `${messageId} ${attachmentId ?? ''}`;
  const userId = ownUserId();
  const { queued, result: reactionsBefore } = await queueAndShow([change], async () => {
    const reactions = (await getReactionsForMessages([messageId])).get(messageId) ?? [];
    latest.ofMessage.set(messageId, step);
    latest.ofTarget.set(key, step);
    if (userId) await showStep(messageId, userId, step);
    return reactions;
  });
  try {
    const reactions = await sendInOrder(messageId, { queuedChange: queued[0]!, request });
    if (!reactions || latest.ofMessage.get(messageId) !== step) return;
    await replaceReactionsForMessage(messageId, reactions);
  } catch (error) {
    if (error instanceof AccountChangedError) return;
    if (latest.ofTarget.get(key) === step && userId) {
      // Only the user's own reaction: others may have reacted in the meantime.
      const ownReaction = reactionsBefore.find(
        (reaction) => reaction.userId === userId && (reaction.attachmentId ?? null) === attachmentId,
      );
      await showStep(messageId, userId, { attachmentId, emoji: ownReaction?.emoji ?? null });
    }
    throw error;
  }
}
