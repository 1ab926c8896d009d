import { useEffect, useEffectEvent, useState } from 'react';
import { feedKey } from '@/model/feed';
import { useFeedStore } from '@/store/feed-store';
import type { ListMeasures } from './card-list-types';

/** One after the other without a sign of the reader. What he hides may leave nothing of them. */
const MOST_PAGES = 10;
/** In views: with less than that below the last card seen, the next page is due. */
const AHEAD = 2;
/** New cards have told their heights by then. */
const MEASURED_MS = 50;

interface Progress {
  measures: ListMeasures | null;
  pagesLeft: number;
  /** Where the last page asked for begins: what could not be loaded is asked for again only if the reader goes on. */
  asked: string | null;
  /** The store fetches one more page ahead: asked too soon it would fetch it twice. */
  isBusy: boolean;
  timer: ReturnType<typeof setTimeout> | undefined;
}

/** Loads older pages of the feed on show until the screen is full, and then as it is scrolled. */
export function useEndless(spaceId: string | null) {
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
  // biome-ignore lint/correctness/useExhaustiveDependencies: another feed, or another choice of kinds
  useEffect(goOn, [spaceId, hiddenKinds]);
  // Whatever changes the list may leave room below it.
  // biome-ignore lint/correctness/useExhaustiveDependencies: another feed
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
    /** Nothing of the feed can be seen yet, but there may be something further down. */
    isSearching: hasOlder && !hasPaused,
    measure(measures: ListMeasures) {
      if (progress.measures && progress.measures.offset !== measures.offset) goOn();
      progress.measures = measures;
      checkSoon();
    },
    /** The reader asks for news; from a screen that is not full, for more. */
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
