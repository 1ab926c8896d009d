import type { ReactNode } from 'react';
import type { ScrollAwayHeader } from '@/ui/scroll-away-header';
import type { EntryCardProps } from '../card/entry-card';
import { FeedSkeleton } from '../card/feed-skeleton';
import { FeedSearchResults } from './feed-search-results';
import type { useFeed } from './use-feed';

interface FeedContentProps {
  feed: ReturnType<typeof useFeed>;
  header: ScrollAwayHeader;
  wide?: EntryCardProps['wide'];
  children: ReactNode;
}

/** Shows search results, loading placeholders, or the feed itself. */
export function FeedContent({
  feed: { search, showsSkeleton, activeSpaceId, pickReaction },
  header,
  wide,
  children,
}: FeedContentProps) {
  if (search.isOpen) {
    return (
      <FeedSearchResults
        query={search.query}
        spaceId={activeSpaceId}
        topInset={header.height}
        onOpened={search.clear}
        onPickReaction={pickReaction}
        wide={wide}
      />
    );
  }
  return showsSkeleton ? <FeedSkeleton topInset={header.height} /> : children;
}
