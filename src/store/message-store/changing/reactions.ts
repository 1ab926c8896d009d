import { removeMessageReaction, setMessageReaction } from '@/api/messages-api';
import { perAccount } from '@/core/account-store';
import { LateAnswerError, ownUserId } from '@/core/this-account';
import type { MessageReaction } from '@/model/types/messages';
import { onServerEvent } from '@/session/server-events';
import {
  getReactionsForMessages,
  removeLocalReaction,
  replaceReactionsForMessage,
  setLocalReaction,
} from '@/storage/messages';
import { noteAndShow, sendInOrder } from './own-changes';

/** Of the message as a whole, of one of its files or of an option of its poll. Null takes the emoji back. */
export interface ReactionStep {
  attachmentId?: string | null;
  emoji: string | null;
}

/**
 * Shown at once, and sent one after another. The first step that fails decides over those behind it, too: they wait with
 * it, or are refused unasked. Each promise rejects with the server's error when its step is refused.
 */
export function changeReactions(
  conversationId: string,
  messageId: string,
  steps: readonly ReactionStep[],
): Promise<void>[] {
  let failure: { error: unknown } | undefined;
  const ask = async ({ attachmentId, emoji }: ReactionStep) => {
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
  return steps.map((step) => changeReaction(conversationId, messageId, step, () => ask(step)));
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

/** The latest change of each message's reactions: the answer to an older one is out of date, and left out. */
const latestChanges = perAccount(() => ({
  any: new Map<string, object>(),
  /** To the message as a whole, to one file or to one option: only the latest of these may wait or be taken back. */
  ofKey: new Map<string, object>(),
}));

// An answer that is on its way may lack the reaction that this event tells of: it is left out, too.
onServerEvent('message.reaction_changed', ({ messageId }) => void latestChanges().any.delete(messageId));

const showStep = (messageId: string, userId: string, { attachmentId, emoji }: ReactionStep) =>
  emoji
    ? setLocalReaction(messageId, userId, emoji, attachmentId)
    : removeLocalReaction(messageId, userId, attachmentId);

/** `request` answers all reactions of the message, if the server tells them. */
async function changeReaction(
  conversationId: string,
  messageId: string,
  step: ReactionStep,
  request: () => Promise<MessageReaction[] | null>,
): Promise<void> {
  const { attachmentId = null, emoji } = step;
  const kind = emoji ? 'reaction_set' : 'reaction_clear';
  const change = { kind, conversationId, targetId: messageId, payload: { emoji, attachmentId } } as const;
  const latest = latestChanges();
  const key = `${messageId} ${attachmentId ?? ''}`;
  const userId = ownUserId();
  const { noted, shown: before } = await noteAndShow([change], async () => {
    const reactions = (await getReactionsForMessages([messageId])).get(messageId) ?? [];
    latest.any.set(messageId, step);
    latest.ofKey.set(key, step);
    if (userId) await showStep(messageId, userId, step);
    return reactions;
  });
  try {
    const reactions = await sendInOrder(messageId, { noted: noted[0]!, request });
    if (!reactions || latest.any.get(messageId) !== step) return;
    await replaceReactionsForMessage(messageId, reactions);
  } catch (error) {
    if (error instanceof LateAnswerError) return;
    if (latest.ofKey.get(key) === step && userId) {
      // Only the user's own: others may have reacted meanwhile.
      const own = before.find(
        (reaction) => reaction.userId === userId && (reaction.attachmentId ?? null) === attachmentId,
      );
      await showStep(messageId, userId, { attachmentId, emoji: own?.emoji ?? null });
    }
    throw error;
  }
}
