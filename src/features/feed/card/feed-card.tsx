import { memo } from 'react';
import type { FeedItem, FeedSource } from '@/model/types/feed';
import type { WideFeedGeometry } from '@/ui/wide-measures';

export interface FeedCardProps {
  item: FeedItem;
  /** Missing while the store does not know it: nothing can be done with the entry then but share it. */
  conversation: FeedSource | undefined;
  onReply(item: FeedItem): void;
  /** `y` is where the screen was touched. */
  onPickReaction(item: FeedItem, y: number): void;
  /** Of a wide window; without it the card is as wide as the window. `labels`: actions have words beside their icons. */
  wide?: Pick<WideFeedGeometry, 'columnWidth' | 'labels'>;
}

/** One entry of the feed. Hand over functions that stay the same: it is drawn again only when something has changed. */
export const FeedCard = memo(function FeedCard(_props: FeedCardProps) {
  return null;
});
