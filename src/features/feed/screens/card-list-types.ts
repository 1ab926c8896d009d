import type { ReactElement, ReactNode, Ref } from 'react';
import type { FeedItem } from '@/model/types/feed';
import type { ScrollAwayHeader } from '@/ui/scroll-away-header';

/** How far down the reader still counts as being at the top: new posts come into view there. */
export const NEAR_TOP = 150;

/** Above the first card, below the header. */
export const FIRST_CARD_GAP = 6;

export interface ListMeasures {
  offset: number;
  height: number;
  contentHeight: number;
}

export interface CardListHandle {
  scrollToTop(animated: boolean): void;
}

export interface CardListProps {
  /** Newest first. Cards that come above while somebody reads further down do not move what he reads. */
  items: FeedItem[];
  /** The same function as long as the cards are the same. */
  renderCard(item: FeedItem): ReactNode;
  /** Above the first card, and below the last one. */
  top: ReactElement;
  bottom: ReactElement;
  /** In place of the cards when there are none. It has the whole height. */
  empty: ReactElement;
  /** It lies over the list. Without `isScrolled` another list moves it. */
  header: ScrollAwayHeader;
  isScrolled: boolean;
  /** Where the list begins. */
  startOffset: number;
  isRefreshing: boolean;
  onRefresh(): void;
  onMeasure(measures: ListMeasures): void;
  ref?: Ref<CardListHandle>;
}
