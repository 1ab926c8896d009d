import { useEffect, useEffectEvent, useState } from 'react';
import { useWindowDimensions, View } from 'react-native';
import { PhoneVerificationBanner } from '@/features/auth/profile-reminder-banners';
import { ALL_FEED_KEY, feedKey } from '@/model/feed';
import { useFeedStore } from '@/store/feed-store';
import { PageCarousel, useCarousel } from '@/ui/page-carousel';
import { SUPPORTS_PULL_TO_REFRESH } from '@/ui/pull-to-refresh';
import { HeaderButton, TabScreenHeader } from '@/ui/screen-header';
import { ScrollAwayHeaderArea, useScrollAwayHeader } from '@/ui/scroll-away-header';
import { makeStyles } from '@/ui/theme/make-styles';
import { reactToFeedItem } from '../actions/react-to-feed-item';
import { FeedReactionPopup } from '../card/feed-reaction-popup';
import { FeedChips, useFeedSpaces } from './feed-chips';
import { FeedContent } from './feed-content';
import { FeedFilterMenu } from './feed-filter-menu';
import { FeedPage } from './feed-page';
import { useFeed } from './use-feed';
import { FeedSearchField } from './use-feed-search';

const toSpaceId = (key: string | undefined) => (key === undefined || key === ALL_FEED_KEY ? null : key);

/** Shows one feed at a time. Swiping switches between the merged feed and those of the spaces. */
export function PhoneFeed() {
  const styles = useStyles();
  const window = useWindowDimensions();
  const header = useScrollAwayHeader();
  const feed = useFeed(header);
  const { search, infiniteScroll, activeSpaceId } = feed;
  const spaces = useFeedSpaces();
  const carousel = useCarousel({
    order: [ALL_FEED_KEY, ...spaces.map(({ id }) => id)],
    activeId: feedKey(activeSpaceId),
    onChoose: (key) => useFeedStore.getState().setActiveSpace(toSpaceId(key)),
    width: window.width,
    focused: feed.focused && !search.isOpen,
  });
  usePreloadFeeds(carousel.pages.map(({ id }) => id).filter((id) => id !== carousel.visibleId));
  const [menuOpen, setMenuOpen] = useState(false);

  return (
    <View style={styles.screen}>
      <TabScreenHeader
        title={feed.isUpdating ? 'Лента (обновление)' : 'Лента'}
        right={
          <>
            {header.collapsed && !search.isOpen ? (
              <HeaderButton icon="search" label="Поиск" onPress={search.focusSoon} />
            ) : null}
            {SUPPORTS_PULL_TO_REFRESH ? null : (
              <HeaderButton icon="refresh-cw" label="Обновить" onPress={infiniteScroll.refresh} />
            )}
            <HeaderButton icon="more-vertical" label="Что показывать" onPress={() => setMenuOpen(true)} />
          </>
        }
      />
      <ScrollAwayHeaderArea
        header={header}
        search={<FeedSearchField search={search} placeholder="Поиск" />}
        sticky={
          <>
            <FeedChips position={carousel.position} />
            <PhoneVerificationBanner />
          </>
        }
      >
        <FeedContent feed={feed} header={header}>
          <PageCarousel
            carousel={carousel}
            renderPage={(key, isShown) => (
              <FeedPage
                spaceId={toSpaceId(key)}
                isShown={isShown}
                header={header}
                infiniteScroll={infiniteScroll}
                onPickReaction={feed.pickReaction}
              />
            )}
          />
        </FeedContent>
      </ScrollAwayHeaderArea>
      {menuOpen ? <FeedFilterMenu onClose={() => setMenuOpen(false)} /> : null}
      <FeedReactionPopup {...feed.reaction} onReact={reactToFeedItem} />
    </View>
  );
}

/** Preloads the feeds that a swipe can bring into view. */
function usePreloadFeeds(keys: string[]) {
  const load = useEffectEvent(() => {
    const { lists, load: loadFeed } = useFeedStore.getState();
    for (const key of keys) if (!lists[key]?.loaded) void loadFeed(toSpaceId(key));
  });
  const joinedKeys = keys.join();
  // biome-ignore lint/correctness/useExhaustiveDependencies: runs when the neighbours change
  useEffect(() => load(), [joinedKeys]);
}

const useStyles = makeStyles((colors) => ({
  screen: { flex: 1, backgroundColor: colors.background },
}));
