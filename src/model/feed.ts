import type { ConversationType } from './types/chats';
import type { FeedSource, FeedSourceKind } from './types/feed';

/** Key of the list that merges the feeds of all spaces. */
export const ALL_FEED_KEY = '__all__';

export const feedKey = (spaceId: string | null | undefined): string => spaceId ?? ALL_FEED_KEY;

export function sourceKindOf({ feedOwnerId, type, isChannel }: FeedSource): FeedSourceKind {
  if (feedOwnerId) return 'contacts';
  if (type === 'SYSTEM') return 'system';
  if (type === 'DIRECT') return 'bot';
  return isChannel ? 'channel' : 'group';
}

/** Returns the type that decrypting a source's messages requires. */
export function cryptoTypeOf({ type }: FeedSource): ConversationType {
  if (type === 'DIRECT') return 'direct';
  return type === 'SYSTEM' ? 'system' : 'group';
}
