import { useEffect, useEffectEvent, useState } from 'react';
import { feedKey } from '@/model/feed';
import { useFeedStore } from '@/store/feed-store';
import type { ScrollMetrics } from './card-list-types';

/** Limits the pages loaded in a row without scrolling, since filters may hide everything in them. */
const MAX_AUTO_PAGES = 10;
/** In viewport heights: the next page is loaded when less than this is left below. */
const PREFETCH_DISTANCE = 2;
/** New cards report their heights within this time. */
const MEASURE_DELAY_MS = 50;

interface Progress {
  metrics: ScrollMetrics | null;
  /** How many more pages may be loaded before the user has to scroll. */
  autoPagesLeft: number;
  /**
   * Cursor of the last page requested. If it could not be loaded, it is requested again only when the user
   * scrolls on.
   */
  requestedCursor: string | null;
  /**
   * `loadMore` is running. It first adds a page to the list, then prefetches the next one, which another call
   * would fetch a second time.
   */
  isLoading: boolean;
  timer: ReturnType<typeof setTimeout> | undefined;
}

/** Loads older pages of the visible feed until the screen is full, and then as the user scrolls. */
export function useInfiniteScroll(spaceId: string | null) {
  const key = feedKey(spaceId);
  const hasOlder = useFeedStore(({ lists }) => Boolean(lists[key]?.hasMore && lists[key].nextCursor));
  const [progress] = useState<Progress>(() => ({
    metrics: null,
    autoPagesLeft: MAX_AUTO_PAGES,
    requestedCursor: null,
    isLoading: false,
    timer: undefined,
  }));
  const [isPaused, setPaused] = useState(false);

  const loadMoreIfNeeded = useEffectEvent(() => {
    progress.timer = undefined;
    const { metrics, autoPagesLeft, requestedCursor } = progress;
    const list = useFeedStore.getState().lists[key];
    if (!metrics || !list?.hasMore || !list.nextCursor) return;
    if (progress.isLoading || list.isLoading || list.isLoadingMore) return;
    const { offset, height, contentHeight } = metrics;
    const heightBelow = contentHeight - offset - height;
    if (height === 0 || heightBelow > PREFETCH_DISTANCE * height) return;
    if (autoPagesLeft === 0 || requestedCursor === list.nextCursor) {
      setPaused(true);
      return;
    }
    progress.autoPagesLeft -= 1;
    progress.requestedCursor = list.nextCursor;
    progress.isLoading = true;
    void useFeedStore
      .getState()
      .loadMore(spaceId)
      .finally(() => {
        progress.isLoading = false;
        scheduleCheck();
      });
  });
  const scheduleCheck = () => {
    progress.timer ??= setTimeout(() => loadMoreIfNeeded(), MEASURE_DELAY_MS);
  };
  const reset = () => {
    progress.autoPagesLeft = MAX_AUTO_PAGES;
    progress.requestedCursor = null;
    setPaused(false);
  };

  const hiddenKinds = useFeedStore((state) => state.hiddenKinds);
  // biome-ignore lint/correctness/useExhaustiveDependencies: runs for another feed or another filter
  useEffect(reset, [spaceId, hiddenKinds]);
  // Any change of the list may leave space below it.
  // biome-ignore lint/correctness/useExhaustiveDependencies: runs for another feed
  useEffect(() => {
    const stop = useFeedStore.subscribe(({ lists }, previous) => {
      if (lists[key] !== previous.lists[key]) scheduleCheck();
    });
    return () => {
      stop();
      clearTimeout(progress.timer);
      progress.timer = undefined;
      progress.metrics = null;
    };
  }, [key]);

  return {
    /** Older pages will be loaded automatically, so a feed without visible cards may not be empty. */
    willLoadMore: hasOlder && !isPaused,
    updateMetrics(metrics: ScrollMetrics) {
      if (progress.metrics && progress.metrics.offset !== metrics.offset) reset();
      progress.metrics = metrics;
      scheduleCheck();
    },
    /** Refreshes the feed, or loads more if the screen is not full. */
    refresh() {
      const { metrics } = progress;
      const isFull = !metrics || metrics.contentHeight > metrics.height;
      if (isFull || !hasOlder || useFeedStore.getState().lists[key]?.error) {
        void useFeedStore.getState().load(spaceId, 'refresh');
        return;
      }
      reset();
      scheduleCheck();
    },
  };
}
