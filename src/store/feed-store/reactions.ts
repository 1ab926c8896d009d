import { ownUserId } from '@/core/this-account';
import type { FeedItem } from '@/model/types/feed';

/** To the entry as a whole. */
export const ownReactionTo = ({ reactions }: Pick<FeedItem, 'reactions'>): string | null =>
  reactions.find(({ userId, attachmentId }) => userId === ownUserId() && !attachmentId)?.emoji ?? null;
