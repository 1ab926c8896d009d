import { triggerReactionEffect } from '@/features/emoji/reactions/effects';
import type { FeedItem } from '@/model/types/feed';
import { recordReactionUsage } from '@/storage/reaction-usage';
import { ownReactionTo, useFeedStore } from '@/store/feed-store';

/** The same emoji again takes it back, another one replaces it. */
export function reactToFeedItem(item: FeedItem, emoji: string) {
  if (ownReactionTo(item) !== emoji) {
    recordReactionUsage(emoji).catch(() => {}); // the quick row knows one use less
    triggerReactionEffect(item.messageId, emoji);
  }
  void useFeedStore.getState().toggleReaction(item, emoji);
}
