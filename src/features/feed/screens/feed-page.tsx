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
import { createFeedReadState, isUnseenPost, updateFeedReadState } from './missed-posts';
import { useVisibleItems } from './use-feed';
import type { useInfiniteScroll } from './use-infinite-scroll';

/** Number of cards in a feed next to the visible one. */
const CARDS_AT_REST = 6;
const MOST_COUNTED = 99;

interface FeedPageProps {
  spaceId: string | null;
  /** If false, the feed is next to the visible one, scrolled to its top. */
  isShown: boolean;
  header: ScrollAwayHeader;
  endless: ReturnType<typeof useInfiniteScroll>;
  onPickReaction: EntryCardProps['onPickReaction'];
  wide?: EntryCardProps['wide'];
}

/** One feed as a list of cards. */
export function FeedPage(props: FeedPageProps) {
  const { spaceId, isShown, header, endless, onPickReaction, wide } = props;
  const list = useFeedStore(({ lists }) => lists[feedKey(spaceId)]);
  const visible = useVisibleItems(spaceId);
  // The visible feed is rendered first, its neighbours right after.
  const cardsAtRest = useDeferredValue(CARDS_AT_REST, 0);
  const items = isShown ? visible : visible.slice(0, cardsAtRest);
  const cards = useRef<CardListHandle>(null);
  const arrivals = useArrivals(visible, isShown && !wide);

  const place = usePlace(spaceId);
  const [startOffset] = useState(() => (isShown && !wide ? place.get() : 0));

  const rise = (animated: boolean) => {
    cards.current?.scrollToTop(animated);
    arrivals.see(0);
  };
  useRises(isShown, wide !== undefined, rise);
  const isNew = useRef(true);
  // biome-ignore lint/correctness/useExhaustiveDependencies: runs once per change
  useLayoutEffect(() => {
    if (isShown) header.reset(isNew.current ? startOffset : 0);
    else cards.current?.scrollToTop(false);
    isNew.current = false;
  }, [isShown]);

  const last = useRef<ScrollMetrics>(null);
  const measure = (measures: ScrollMetrics) => {
    last.current = measures;
    if (!isShown) return;
    place.note(measures.offset);
    arrivals.see(measures.offset);
    endless.measure(measures);
  };
  // A phone's list reports its size only when it changes, possibly before the feed became visible.
  const goOnFromRest = useEffectEvent(() => last.current && endless.measure(last.current));
  useEffect(() => {
    if (isShown) goOnFromRest();
  }, [isShown]);
  return (
    <View style={{ flex: 1 }}>
      <CardList
        ref={cards}
        items={items}
        renderCard={(item) => (
          <Entry item={item} isArriving={arrivals.isArriving} onPickReaction={onPickReaction} wide={wide} />
        )}
        header={header}
        isScrolled={isShown}
        startOffset={startOffset}
        isRefreshing={Boolean(list?.isRefreshing)}
        onRefresh={endless.refresh}
        onMeasure={measure}
        top={<PendingPosts />}
        bottom={<ListEnd isLoading={Boolean(list?.isLoadingMore) && items.length > 0} />}
        empty={endless.isSearching ? <FeedSkeleton topInset={-FIRST_CARD_GAP} /> : <EmptyFeed list={list} />}
      />
      {arrivals.missed > 0 ? <UpButton count={arrivals.missed} onPress={() => rise(true)} /> : null}
    </View>
  );
}

const worldPlace = perAccountAndMode(() => ({ feed: '', offset: 0 }));

/**
 * Remembers the scroll offset of a feed for when the screen is mounted again. A different filter starts at
 * the top.
 */
function usePlace(spaceId: string | null) {
  const feed = useFeedStore(({ hiddenKinds }) => [feedKey(spaceId), ...hiddenKinds].join());
  return {
    get: () => (worldPlace().feed === feed ? worldPlace().offset : 0),
    note: (offset: number) => void Object.assign(worldPlace(), { feed, offset }),
  };
}

/**
 * Tapping the active tab scrolls to the top. In wide windows, the feed starts at the top each time it is
 * opened.
 */
function useRises(isShown: boolean, isWide: boolean, onRise: (animated: boolean) => void) {
  const navigation = useNavigation();
  const rise = useEffectEvent(onRise);
  useEffect(() => {
    if (!isShown) return;
    if (isWide) return navigation.addListener('focus', () => rise(false));
    return navigation.addListener('tabPress' as 'focus', () => {
      if (navigation.isFocused()) rise(true);
    });
  }, [navigation, isShown, isWide]);
}

/**
 * Counts the entries added above since the user scrolled down. At the top, new cards unfold instead. Neither
 * happens in wide windows.
 */
function useArrivals(items: FeedItem[], isOn: boolean) {
  const [missed, setMissed] = useState(0);
  const [reader] = useState(() => {
    let reading = createFeedReadState();
    let isAtTop = true;
    const take = (next: typeof reading) => {
      reading = next;
      setMissed(next.missed);
    };
    return {
      isArriving: (item: FeedItem) => isAtTop && isUnseenPost(reading, item),
      leave: () => take(createFeedReadState()),
      read: (shown: FeedItem[]) => take(updateFeedReadState(reading, shown, isAtTop)),
      see(offset: number) {
        isAtTop = offset < NEAR_TOP;
        if (isAtTop) take(createFeedReadState(reading.newest));
      },
    };
  });
  useEffect(() => {
    if (isOn) reader.read(items);
    else reader.leave();
  }, [items, isOn, reader]);
  return { missed, ...reader };
}

interface EntryProps extends EntryCardProps {
  isArriving(item: FeedItem): boolean;
}

function Entry({ isArriving, ...entry }: EntryProps) {
  const [expands] = useState(() => isArriving(entry.item));
  const card = <EntryCard {...entry} />;
  return expands ? <CollapsibleRow expands>{card}</CollapsibleRow> : card;
}

function UpButton({ count, onPress }: { count: number; onPress(): void }) {
  const styles = useStyles();
  const { colors } = useTheme();
  return (
    <Pressable
      style={pressFade(styles.up)}
      onPress={onPress}
      accessibilityRole="button"
      accessibilityLabel="Наверх, к новым записям"
    >
      <Feather name="arrow-up" size={22} color={colors.accent} />
      <View style={styles.badge}>
        <Text style={styles.badgeText}>{count > MOST_COUNTED ? `${MOST_COUNTED}+` : count}</Text>
      </View>
    </Pressable>
  );
}

const useStyles = makeStyles((colors) => ({
  up: {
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
