import { triggerReactionEffect } from '@/features/emoji/reactions/effects';
import type { FeedItem } from '@/model/types/feed';
import { recordReactionUsage } from '@/storage/reaction-usage';
import { ownReactionTo, useFeedStore } from '@/store/feed-store';

/** Reacting with the same emoji again removes the reaction; another emoji replaces it. */
export function reactToFeedItem(item: FeedItem, emoji: string) {
  if (ownReactionTo(item) !== emoji) {
    recordReactionUsage(emoji).catch(() => {}); // only affects which quick reactions are offered
    triggerReactionEffect(item.messageId, emoji);
  }
  void useFeedStore.getState().toggleReaction(item, emoji);
}
