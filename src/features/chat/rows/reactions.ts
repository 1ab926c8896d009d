import { POLL_CLOSED_EMOJI, POLL_VOTE_EMOJI } from '@/model/poll-results';
import type { MessageReaction } from '@/model/types/messages';
import type { MessageRow } from '@/model/types/timeline';

export interface ReactionGroup {
  emoji: string;
  count: number;
  isOwn: boolean;
}

const POLL_EMOJIS = [POLL_VOTE_EMOJI, POLL_CLOSED_EMOJI];

/** Reactions to one picture and the votes of a poll are no reactions to the message. */
export function wholeMessageReactions({ reactions, poll }: Pick<MessageRow, 'reactions' | 'poll'>) {
  return reactions.filter(
    ({ attachmentId, emoji }) => !attachmentId && !(poll && POLL_EMOJIS.includes(emoji)),
  );
}

/** To one picture of several. */
export const reactionsToFile = ({ reactions }: Pick<MessageRow, 'reactions'>, fileId: string) =>
  reactions.filter(({ attachmentId }) => attachmentId === fileId);

/** In the order in which the emojis came. */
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

/** The most frequent first; among equals the own one, then the one that came first. */
export const groupReactions = (reactions: MessageReaction[], ownId: string | null): ReactionGroup[] =>
  countReactions(reactions, ownId).sort((a, b) => b.count - a.count || Number(b.isOwn) - Number(a.isOwn));
