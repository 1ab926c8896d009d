import { useIsFocused } from 'expo-router';
import { useEffect, useLayoutEffect, useMemo, useRef, useState } from 'react';
import { feedKey } from '@/model/feed';
import type { FeedItem } from '@/model/types/feed';
import { type FeedData, ownReactionTo, useFeedStore } from '@/store/feed-store';
import { useSpacesStore } from '@/store/spaces-store';
import type { ScrollAwayHeader } from '@/ui/scroll-away-header';
import { useFeedSearch } from './use-feed-search';
import { useInfiniteScroll } from './use-infinite-scroll';

const FLASH_MS = 450;

const NO_ITEMS: FeedItem[] = [];

const createVisibilityFilter = ({ hiddenKinds, mutedIds }: Pick<FeedData, 'hiddenKinds' | 'mutedIds'>) => {
  const muted = new Set(mutedIds);
  return ({ kind, conversationId }: FeedItem) => !hiddenKinds.includes(kind) && !muted.has(conversationId);
};

/** Returns the entries of a feed without hidden kinds and muted sources. */
export function useVisibleItems(spaceId: string | null): FeedItem[] {
  const items = useFeedStore(({ lists }) => lists[feedKey(spaceId)]?.items) ?? NO_ITEMS;
  const hiddenKinds = useFeedStore((state) => state.hiddenKinds);
  const mutedIds = useFeedStore((state) => state.mutedIds);
  return useMemo(
    () =>
      hiddenKinds.length === 0 && mutedIds.length === 0
        ? items
        : items.filter(createVisibilityFilter({ hiddenKinds, mutedIds })),
    [items, hiddenKinds, mutedIds],
  );
}

/** Briefly returns true after a filter change, to show that the list starts over. */
function useFlash(): boolean {
  const kinds = useFeedStore(({ hiddenKinds }) => [...hiddenKinds].sort().join());
  const [isOn, setOn] = useState(false);
  const previousKinds = useRef(kinds);
  useLayoutEffect(() => {
    if (previousKinds.current === kinds) return;
    previousKinds.current = kinds;
    setOn(true);
    const timer = setTimeout(() => setOn(false), FLASH_MS);
    return () => clearTimeout(timer);
  }, [kinds]);
  return isOn;
}

/** Shared by the feeds of phones and wide windows. */
export function useFeed(header: ScrollAwayHeader) {
  const focused = useIsFocused();
  const activeSpaceId = useFeedStore((state) => state.activeSpaceId);
  const isUpdating = useFeedStore(({ lists }) => {
    const list = lists[feedKey(activeSpaceId)];
    return Boolean(list?.isSyncing || list?.isRefreshing);
  });
  const isInitialLoad = useFeedStore((state) => {
    const list = state.lists[feedKey(activeSpaceId)];
    if (!list) return true;
    const isLoadingFirstPage = !list.loaded && list.isLoading;
    return isLoadingFirstPage && !list.items.some(createVisibilityFilter(state));
  });
  const isGlobalFeed = useSpacesStore(({ spaces }) =>
    spaces.some(({ id, isLegacy }) => id === activeSpaceId && isLegacy),
  );
  const [reaction, setReaction] = useState<{ item: FeedItem; y: number } | null>(null);
  const isFlashing = useFlash();

  useEffect(() => void useSpacesStore.getState().refresh(), []);
  useEffect(() => {
    if (focused) void useFeedStore.getState().syncPreferences();
  }, [focused]);
  useEffect(() => {
    if (isGlobalFeed)
      useFeedStore.getState().setActiveSpace(null); // the global space has no feed of its own
    else if (focused) void useFeedStore.getState().load(activeSpaceId);
  }, [focused, activeSpaceId, isGlobalFeed]);

  return {
    focused,
    activeSpaceId,
    isUpdating,
    /** Placeholders are shown instead of the cards. */
    showsSkeleton: isFlashing || isInitialLoad,
    search: useFeedSearch(header, focused),
    infiniteScroll: useInfiniteScroll(activeSpaceId),
    /** State of the reaction popup. */
    reaction: {
      item: reaction?.item ?? null,
      anchorY: reaction?.y ?? 0,
      ownEmoji: reaction && ownReactionTo(reaction.item),
      onClose: () => setReaction(null),
    },
    pickReaction: (item: FeedItem, y: number) => setReaction({ item, y }),
  };
}
