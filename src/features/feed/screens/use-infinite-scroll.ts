import { useEffect, useEffectEvent, useState } from 'react';
import { feedKey } from '@/model/feed';
import { useFeedStore } from '@/store/feed-store';
import type { ScrollMetrics } from './card-list-types';

/** Pages loaded in a row without user interaction. Filters may hide everything in them. */
const MOST_PAGES = 10;
/** In viewport heights: the next page is loaded when less than this is left below. */
const AHEAD = 2;
/** New cards have reported their heights by then. */
const MEASURED_MS = 50;

interface Progress {
  measures: ScrollMetrics | null;
  pagesLeft: number;
  /**
   * Cursor of the last page requested. If it could not be loaded, it is requested again only when the user
   * scrolls on.
   */
  asked: string | null;
  /** The store prefetches one more page: a request made too soon would fetch it twice. */
  isBusy: boolean;
  timer: ReturnType<typeof setTimeout> | undefined;
}

/** Loads older pages of the visible feed until the screen is full, and then as the user scrolls. */
export function useInfiniteScroll(spaceId: string | null) {
  const key = feedKey(spaceId);
  const hasOlder = useFeedStore(({ lists }) => Boolean(lists[key]?.hasMore && lists[key].nextCursor));
  const [progress] = useState<Progress>(() => ({
    measures: null,
    pagesLeft: MOST_PAGES,
    asked: null,
    isBusy: false,
    timer: undefined,
  }));
  const [hasPaused, setPaused] = useState(false);

  const check = useEffectEvent(() => {
    progress.timer = undefined;
    const { measures, pagesLeft, asked } = progress;
    const list = useFeedStore.getState().lists[key];
    if (
      !measures ||
      progress.isBusy ||
      !list?.hasMore ||
      !list.nextCursor ||
      list.isLoadingMore ||
      list.isLoading
    )
      return;
    const { offset, height, contentHeight } = measures;
    if (height === 0 || contentHeight - offset - height > AHEAD * height) return;
    if (pagesLeft === 0 || asked === list.nextCursor) {
      setPaused(true);
      return;
    }
    progress.pagesLeft -= 1;
    progress.asked = list.nextCursor;
    progress.isBusy = true;
    void useFeedStore
      .getState()
      .loadMore(spaceId)
      .finally(() => {
        progress.isBusy = false;
        checkSoon();
      });
  });
  const checkSoon = () => {
    progress.timer ??= setTimeout(() => check(), MEASURED_MS);
  };
  const goOn = () => {
    progress.pagesLeft = MOST_PAGES;
    progress.asked = null;
    setPaused(false);
  };

  const hiddenKinds = useFeedStore((state) => state.hiddenKinds);
  // biome-ignore lint/correctness/useExhaustiveDependencies: runs for another feed or another filter
  useEffect(goOn, [spaceId, hiddenKinds]);
  // Any change of the list may leave space below it.
  // biome-ignore lint/correctness/useExhaustiveDependencies: runs for another feed
  useEffect(() => {
    const stop = useFeedStore.subscribe(({ lists }, before) => {
      if (lists[key] !== before.lists[key]) checkSoon();
    });
    return () => {
      stop();
      clearTimeout(progress.timer);
      progress.timer = undefined;
      progress.measures = null;
    };
  }, [key]);

  return {
    /** Nothing in the feed is visible yet, but there may be something further down. */
    isSearching: hasOlder && !hasPaused,
    measure(measures: ScrollMetrics) {
      if (progress.measures && progress.measures.offset !== measures.offset) goOn();
      progress.measures = measures;
      checkSoon();
    },
    /** Refreshes the feed, or loads more if the screen is not full. */
    refresh() {
      const { measures } = progress;
      const isFull = !measures || measures.contentHeight > measures.height;
      if (isFull || !hasOlder || useFeedStore.getState().lists[key]?.error) {
        void useFeedStore.getState().load(spaceId, 'refresh');
        return;
      }
      goOn();
      checkSoon();
    },
  };
}
