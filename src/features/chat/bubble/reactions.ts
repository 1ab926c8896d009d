import type { MessageReaction } from '@/model/types/messages';

export interface ReactionGroup {
  emoji: string;
  count: number;
  isOwn: boolean;
}

/** Reactions to one picture and the votes of a poll are no reactions to the message. */
export function wholeMessageReactions(reactions: MessageReaction[]): MessageReaction[] {
  return reactions.filter((reaction) => !reaction.attachmentId);
}

/** The most frequent first; among equals the own one, then the one that came first. */
export function groupReactions(reactions: MessageReaction[], ownId: string | null): ReactionGroup[] {
  const groups = new Map<string, ReactionGroup>();
  for (const { emoji, userId } of reactions) {
    const group = groups.get(emoji) ?? { emoji, count: 0, isOwn: false };
    group.count += 1;
    group.isOwn ||= userId === ownId;
    groups.set(emoji, group);
  }
  return [...groups.values()].sort((a, b) => b.count - a.count || Number(b.isOwn) - Number(a.isOwn));
}
