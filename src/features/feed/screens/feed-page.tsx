import Feather from '@expo/vector-icons/Feather';
import { useNavigation } from 'expo-router';
import { useDeferredValue, useEffect, useEffectEvent, useLayoutEffect, useRef, useState } from 'react';
import { Pressable, Text, View } from 'react-native';
import { perAccountAndMode } from '@/core/account-store';
import { CollapsibleRow } from '@/features/chat/timeline/collapsible-row';
import { feedKey } from '@/model/feed';
import type { FeedItem } from '@/model/types/feed';
import { useFeedStore } from '@/store/feed-store';
import { pressFade } from '@/ui/press-fill';
import type { ScrollAwayHeader } from '@/ui/scroll-away-header';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { EntryCard, type EntryCardProps } from '../card/entry-card';
import { FeedSkeleton } from '../card/feed-skeleton';
import { PendingPosts } from '../composer/pending-posts';
import { CardList } from './card-list';
import { type CardListHandle, FIRST_CARD_GAP, NEAR_TOP, type ScrollMetrics } from './card-list-types';
import { EmptyFeed, ListEnd } from './feed-ends';
import { createFeedReadState, isUnseenPost, updateFeedReadState } from './feed-read-state';
import { useVisibleItems } from './use-feed';
import type { useInfiniteScroll } from './use-infinite-scroll';

/** Number of cards rendered in a feed next to the visible one. */
const NEIGHBOUR_CARDS = 6;
const MAX_BADGE_COUNT = 99;

interface FeedPageProps {
  spaceId: string | null;
  /** If false, the feed is next to the visible one, scrolled to its top. */
  isShown: boolean;
  header: ScrollAwayHeader;
  infiniteScroll: ReturnType<typeof useInfiniteScroll>;
  onPickReaction: EntryCardProps['onPickReaction'];
  wide?: EntryCardProps['wide'];
}

/** One feed as a list of cards. */
export function FeedPage(props: FeedPageProps) {
  const { spaceId, isShown, header, infiniteScroll, onPickReaction, wide } = props;
  const list = useFeedStore(({ lists }) => lists[feedKey(spaceId)]);
  const visibleItems = useVisibleItems(spaceId);
  // The visible feed is rendered first, its neighbours right after.
  const neighbourCards = useDeferredValue(NEIGHBOUR_CARDS, 0);
  const items = isShown ? visibleItems : visibleItems.slice(0, neighbourCards);
  const listRef = useRef<CardListHandle>(null);
  const newPosts = useNewPosts(visibleItems, isShown && !wide);

  const savedOffset = useSavedOffset(spaceId);
  const [startOffset] = useState(() => (isShown && !wide ? savedOffset.get() : 0));

  const scrollToTop = (animated: boolean) => {
    listRef.current?.scrollToTop(animated);
    newPosts.updateOffset(0);
  };
  useScrollToTopEvents(isShown, wide !== undefined, scrollToTop);
  const isMounting = useRef(true);
  // biome-ignore lint/correctness/useExhaustiveDependencies: runs once per change
  useLayoutEffect(() => {
    if (isShown) header.reset(isMounting.current ? startOffset : 0);
    else listRef.current?.scrollToTop(/* animated */ false);
    isMounting.current = false;
  }, [isShown]);

  const lastMetrics = useRef<ScrollMetrics>(null);
  const measure = (metrics: ScrollMetrics) => {
    lastMetrics.current = metrics;
    if (!isShown) return;
    if (!wide) savedOffset.set(metrics.offset);
    newPosts.updateOffset(metrics.offset);
    infiniteScroll.updateMetrics(metrics);
  };
  // A phone's list reports its size only when it changes, possibly before the feed became visible.
  const measureAgain = useEffectEvent(
    () => lastMetrics.current && infiniteScroll.updateMetrics(lastMetrics.current),
  );
  useEffect(() => {
    if (isShown) measureAgain();
  }, [isShown]);
  return (
    <View style={{ flex: 1 }}>
      <CardList
        ref={listRef}
        items={items}
        renderCard={(item) => (
          <Entry item={item} isArriving={newPosts.isArriving} onPickReaction={onPickReaction} wide={wide} />
        )}
        header={header}
        controlsHeader={isShown}
        startOffset={startOffset}
        isRefreshing={Boolean(list?.isRefreshing)}
        onRefresh={infiniteScroll.refresh}
        onMeasure={measure}
        top={<PendingPosts />}
        bottom={<ListEnd isLoading={Boolean(list?.isLoadingMore) && items.length > 0} />}
        empty={
          infiniteScroll.willLoadMore ? (
            <FeedSkeleton topInset={-FIRST_CARD_GAP} />
          ) : (
            <EmptyFeed list={list} />
          )
        }
      />
      {newPosts.unseenCount > 0 ? (
        <ScrollToTopButton count={newPosts.unseenCount} onPress={() => scrollToTop(/* animated */ true)} />
      ) : null}
    </View>
  );
}

const scrollPosition = perAccountAndMode(() => ({ feed: '', offset: 0 }));

/**
 * Remembers the scroll offset of a feed for when the screen is mounted again. A different filter starts at
 * the top.
 */
function useSavedOffset(spaceId: string | null) {
  const feed = useFeedStore(({ hiddenKinds }) => [feedKey(spaceId), ...hiddenKinds].join());
  return {
    get: () => (scrollPosition().feed === feed ? scrollPosition().offset : 0),
    set: (offset: number) => void Object.assign(scrollPosition(), { feed, offset }),
  };
}

/**
 * Tapping the active tab scrolls to the top. In wide windows, the feed starts at the top each time it is
 * opened.
 */
function useScrollToTopEvents(isShown: boolean, isWide: boolean, onScrollToTop: (animated: boolean) => void) {
  const navigation = useNavigation();
  const scrollToTop = useEffectEvent(onScrollToTop);
  useEffect(() => {
    if (!isShown) return;
    if (isWide) return navigation.addListener('focus', () => scrollToTop(/* animated */ false));
    return navigation.addListener('tabPress' as 'focus', () => {
      if (navigation.isFocused()) scrollToTop(/* animated */ true);
    });
  }, [navigation, isShown, isWide]);
}

/**
 * Counts the entries added above since the user scrolled down. At the top, new cards expand into view
 * instead. Disabled in wide windows.
 */
function useNewPosts(items: FeedItem[], isEnabled: boolean) {
  const [unseenCount, setUnseenCount] = useState(0);
  const [tracker] = useState(() => {
    let readState = createFeedReadState();
    let isAtTop = true;
    const setReadState = (next: typeof readState) => {
      readState = next;
      setUnseenCount(next.unseenCount);
    };
    return {
      isArriving: (item: FeedItem) => isAtTop && isUnseenPost(readState, item),
      reset: () => setReadState(createFeedReadState()),
      update: (newItems: FeedItem[]) => setReadState(updateFeedReadState(readState, newItems, isAtTop)),
      updateOffset(offset: number) {
        isAtTop = offset < NEAR_TOP;
        if (isAtTop) setReadState(createFeedReadState(readState.newest));
      },
    };
  });
  useEffect(() => {
    if (isEnabled) tracker.update(items);
    else tracker.reset();
  }, [items, isEnabled, tracker]);
  return { unseenCount, ...tracker };
}

interface EntryProps extends EntryCardProps {
  isArriving(item: FeedItem): boolean;
}

function Entry({ isArriving, ...entry }: EntryProps) {
  const [shouldExpand] = useState(() => isArriving(entry.item));
  const card = <EntryCard {...entry} />;
  return shouldExpand ? <CollapsibleRow expands>{card}</CollapsibleRow> : card;
}

function ScrollToTopButton({ count, onPress }: { count: number; onPress(): void }) {
  const styles = useStyles();
  const { colors } = useTheme();
  return (
    <Pressable
      style={pressFade(styles.scrollToTop)}
      onPress={onPress}
      accessibilityRole="button"
      accessibilityLabel="Наверх, к новым записям"
    >
      <Feather name="arrow-up" size={22} color={colors.accent} />
      <View style={styles.badge}>
        <Text style={styles.badgeText}>{count > MAX_BADGE_COUNT ? `${MAX_BADGE_COUNT}+` : count}</Text>
      </View>
    </Pressable>
  );
}

const useStyles = makeStyles((colors) => ({
  scrollToTop: {
    position: 'absolute',
    right: 16,
    bottom: 20,
    width: 46,
    height: 46,
    alignItems: 'center',
    justifyContent: 'center',
    borderWidth: 1.5,
    borderColor: colors.accent,
    borderRadius: 23,
    backgroundColor: colors.surfaceElevated,
    boxShadow: '0 4px 14px rgba(0,0,0,0.24)',
  },
  badge: {
    position: 'absolute',
    top: -8,
    minWidth: 20,
    height: 20,
    alignItems: 'center',
    justifyContent: 'center',
    paddingHorizontal: 5,
    borderRadius: 10,
    backgroundColor: colors.accent,
  },
  badgeText: { color: colors.onAccent, fontSize: 11, lineHeight: 14, fontWeight: '700' },
}));
