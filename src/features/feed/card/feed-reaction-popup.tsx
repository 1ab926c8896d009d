import type { FeedItem } from '@/model/types/feed';

interface FeedReactionPopupProps {
  /** What is reacted to; the popup is open while there is something. */
  item: FeedItem | null;
  /** Where the screen was touched. */
  anchorY: number;
  ownEmoji: string | null;
  onReact(item: FeedItem, emoji: string): void;
  onClose(): void;
}

export function FeedReactionPopup(_props: FeedReactionPopupProps) {
  return null;
}
