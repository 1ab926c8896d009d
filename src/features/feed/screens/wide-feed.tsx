import { useState } from 'react';
import { View } from 'react-native';
import { PhoneVerificationBanner } from '@/features/auth/profile-reminder-banners';
import { feedKey } from '@/model/feed';
import { useFeedStore } from '@/store/feed-store';
import { Backdrop } from '@/ui/backdrop';
import { CoverableArea } from '@/ui/cover';
import { SUPPORTS_PULL_TO_REFRESH } from '@/ui/pull-to-refresh';
import { HeaderButton, TabScreenHeader } from '@/ui/screen-header';
import { ScrollAwayHeaderArea, useScrollAwayHeader } from '@/ui/scroll-away-header';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { useWideFeedGeometry, WIDE_FEED_PANEL_WIDTH } from '@/ui/wide-layout';
import { reactToFeedItem } from '../actions/react-to-feed-item';
import { FeedReactionPopup } from '../card/feed-reaction-popup';
import { FeedComposer } from '../composer/feed-composer';
import { FeedChips } from './feed-chips';
import { FeedContent } from './feed-content';
import { FeedFilterMenu } from './feed-filter-menu';
import { FeedPage } from './feed-page';
import { FilterRows } from './filter-rows';
import { useFeed } from './use-feed';
import { FeedSearchField } from './use-feed-search';

/** The feed in a centred column, with its filters beside it if there is space. */
export function WideFeed() {
  const styles = useStyles();
  const { colors } = useTheme();
  const geometry = useWideFeedGeometry();
  const { panel: hasFilterPanel, rail: railWidth, columnLeft, columnWidth, panelLeft, labels } = geometry;
  const header = useScrollAwayHeader();
  const feed = useFeed(header);
  const { search, infiniteScroll, activeSpaceId } = feed;
  const isComposing = useFeedStore((state) => state.composer.open);
  const { openPostComposer, hideComposer } = useFeedStore.getState();
  const [menuOpen, setMenuOpen] = useState(false);
  const wide = { columnWidth, labels };
  const isHeaderHidden = header.collapsed && !search.isOpen;
  const openSearch = () => {
    hideComposer(); // it covers the search field
    search.focusSoon();
  };

  return (
    <View style={styles.screen}>
      <TabScreenHeader
        title="Лента"
        right={
          <>
            {hasFilterPanel && isHeaderHidden ? (
              <HeaderButton icon="plus" label="Новая запись" onPress={openPostComposer} />
            ) : null}
            {isHeaderHidden ? <HeaderButton icon="search" label="Поиск" onPress={openSearch} /> : null}
            {SUPPORTS_PULL_TO_REFRESH ? null : (
              <HeaderButton icon="refresh-cw" label="Обновить" onPress={infiniteScroll.refresh} />
            )}
            {hasFilterPanel ? null : (
              <HeaderButton icon="more-vertical" label="Что показывать" onPress={() => setMenuOpen(true)} />
            )}
          </>
        }
      />
      <View style={styles.body}>
        <View style={[styles.column, { left: columnLeft - railWidth, width: columnWidth }]}>
          <ScrollAwayHeaderArea
            header={header}
            backgroundColor={colors.background}
            search={
              <>
                <FeedSearchField search={search} placeholder="Поиск по ленте" raised />
                {hasFilterPanel ? (
                  <CoverableArea isCovered={header.collapsed}>
                    <FeedComposer inline />
                  </CoverableArea>
                ) : null}
              </>
            }
            sticky={
              <>
                <FeedChips />
                <PhoneVerificationBanner />
              </>
            }
          >
            <FeedContent feed={feed} header={header} wide={wide}>
              <FeedPage
                key={feedKey(activeSpaceId)}
                spaceId={activeSpaceId}
                isShown
                header={header}
                infiniteScroll={infiniteScroll}
                onPickReaction={feed.pickReaction}
                wide={wide}
              />
            </FeedContent>
          </ScrollAwayHeaderArea>
        </View>
        {isComposing ? <Backdrop label="Закрыть запись" onPress={hideComposer} /> : null}
        {hasFilterPanel ? (
          <View style={[styles.panel, { left: panelLeft }]}>
            <FilterRows />
          </View>
        ) : null}
      </View>
      {menuOpen ? <FeedFilterMenu onClose={() => setMenuOpen(false)} /> : null}
      <FeedReactionPopup {...feed.reaction} onReact={reactToFeedItem} />
    </View>
  );
}

const useStyles = makeStyles((colors) => ({
  screen: { flex: 1, backgroundColor: colors.background },
  body: { flex: 1 },
  column: { position: 'absolute', top: 0, bottom: 0 },
  panel: {
    position: 'absolute',
    top: 12,
    width: WIDE_FEED_PANEL_WIDTH,
    paddingBottom: 6,
    overflow: 'hidden',
    borderWidth: 1,
    borderColor: colors.border,
    borderRadius: 18,
    backgroundColor: colors.surface,
  },
}));
