import { countReactions, type ReactionGroup } from '@/features/chat/rows/reactions';
import type { FeedItem } from '@/model/types/feed';

/** Groups the reactions to the entry as a whole, most frequent first, then in order of arrival. */
export const groupReactions = (
  { reactions }: Pick<FeedItem, 'reactions'>,
  ownId: string | null,
): ReactionGroup[] =>
  countReactions(
    reactions.filter(({ attachmentId }) => !attachmentId),
    ownId,
  ).sort((a, b) => b.count - a.count);
