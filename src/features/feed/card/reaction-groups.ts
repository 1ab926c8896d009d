import { countReactions, type ReactionGroup } from '@/features/chat/rows/reactions';
import type { FeedItem } from '@/model/types/feed';

/** To the entry as a whole; the most frequent first, among equals the one that came first. */
export const groupReactions = (
  { reactions }: Pick<FeedItem, 'reactions'>,
  ownId: string | null,
): ReactionGroup[] =>
  countReactions(
    reactions.filter(({ attachmentId }) => !attachmentId),
    ownId,
  ).sort((a, b) => b.count - a.count);
