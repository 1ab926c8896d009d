import type { ReactElement, ReactNode, Ref } from 'react';
import type { FeedItem } from '@/model/types/feed';
import type { ScrollAwayHeader } from '@/ui/scroll-away-header';

/** Offset up to which the user counts as being at the top, where new posts come into view. */
export const NEAR_TOP = 150;

/** Gap between the header and the first card. */
export const FIRST_CARD_GAP = 6;

export interface ScrollMetrics {
  offset: number;
  height: number;
  contentHeight: number;
}

export interface CardListHandle {
  scrollToTop(animated: boolean): void;
}

export interface CardListProps {
  /** Newest first. Cards added above do not move what the user is reading further down. */
  items: FeedItem[];
  /** Pass the same function unless all cards have to be rendered again. */
  renderCard(item: FeedItem): ReactNode;
  /** Above the first card, and below the last one. */
  top: ReactElement;
  bottom: ReactElement;
  /** Shown at full height if there are no cards. */
  empty: ReactElement;
  /** Overlays the list. */
  header: ScrollAwayHeader;
  /** Scrolling this list also moves the header. False for the feeds beside the visible one. */
  controlsHeader: boolean;
  /** Initial scroll offset. */
  startOffset: number;
  isRefreshing: boolean;
  onRefresh(): void;
  onMeasure(metrics: ScrollMetrics): void;
  ref?: Ref<CardListHandle>;
}
