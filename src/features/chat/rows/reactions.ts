import { POLL_CLOSED_EMOJI, POLL_VOTE_EMOJI } from '@/model/poll-results';
import type { MessageReaction } from '@/model/types/messages';
import type { MessageRow } from '@/model/types/timeline';

export interface ReactionGroup {
  emoji: string;
  count: number;
  isOwn: boolean;
}

const POLL_EMOJIS = [POLL_VOTE_EMOJI, POLL_CLOSED_EMOJI];

/** Returns the reactions to the message itself, not those to single images or the votes of a poll. */
export function wholeMessageReactions({ reactions, poll }: Pick<MessageRow, 'reactions' | 'poll'>) {
  return reactions.filter(
    ({ attachmentId, emoji }) => !attachmentId && !(poll && POLL_EMOJIS.includes(emoji)),
  );
}

/** Returns the reactions to one of several images. */
export const getFileReactions = ({ reactions }: Pick<MessageRow, 'reactions'>, fileId: string) =>
  reactions.filter(({ attachmentId }) => attachmentId === fileId);

/** Counts reactions by emoji, in the order in which the emoji were first used. */
export function countReactions(reactions: MessageReaction[], ownId: string | null): ReactionGroup[] {
  const groups = new Map<string, ReactionGroup>();
  for (const { emoji, userId } of reactions) {
    const group = groups.get(emoji) ?? { emoji, count: 0, isOwn: false };
    group.count += 1;
    group.isOwn ||= userId === ownId;
    groups.set(emoji, group);
  }
  return [...groups.values()];
}

/** Sorts by frequency; among equals, the user's own comes first, then the oldest. */
export const groupReactions = (reactions: MessageReaction[], ownId: string | null): ReactionGroup[] =>
  countReactions(reactions, ownId).sort((a, b) => b.count - a.count || Number(b.isOwn) - Number(a.isOwn));
