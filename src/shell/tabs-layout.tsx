import { router, useFocusEffect, usePathname } from 'expo-router';
import { Tabs } from 'expo-router/js-tabs';
import { useCallback, useEffect, useState } from 'react';
import { StyleSheet, useWindowDimensions, View } from 'react-native';
import Animated, { Easing, useAnimatedStyle, useSharedValue, withTiming } from 'react-native-reanimated';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { chatsSearchOpen } from '@/features/chat-list/chats-search-open';
import { FeedPlusButton } from '@/features/feed/composer/feed-plus-button';
import { DesktopUpdateBar } from '@/features/updates/desktop-update-bar';
import { resolveFallbackSpaceId, useSpacesStore } from '@/store/spaces-store';
import { useHasUnsavedScreen } from '@/store/unsaved-work';
import { CoverableArea } from '@/ui/cover';
import { coveredRef } from '@/ui/inert-ref';
import { lazyComponent } from '@/ui/lazy-component';
import { makeStyles } from '@/ui/theme/make-styles';
import {
  CHAT_CHROME_HEADER_HEIGHT,
  useWideChatListWidth,
  useWideFeedGeometry,
  useWideLayout,
  useWidePaneStore,
  useWidePaneWidth,
} from '@/ui/wide-layout';
import { renderScreenBoundary } from './screen-boundary';
import { TabBar, useTabBarHeight } from './tab-bar';
import { WideChatPane } from './wide-chat-pane';

const FeedComposer = lazyComponent(() =>
  import('@/features/feed/composer/feed-composer').then((file) => file.FeedComposer),
);

const TAB_PATHS = ['/chats', '/contacts', '/feed', '/calls', '/profile'];
/** Tabs with the background colour; the others have the surface colour. */
const PLAIN_TABS = ['/feed', '/profile'];
const WIDTH_ANIMATION = { duration: 300, easing: Easing.out(Easing.cubic) };

/** The main screens above one tab bar, in wide windows beside the pane of the open chat. */
export function TabsLayout() {
  const styles = useStyles();
  const isWide = useWideLayout();
  const listWidth = useWideChatListWidth();
  const { width: windowWidth } = useWindowDimensions();
  const openTab = useOpenTab();
  const isFeedOpen = openTab === '/feed';
  const hasComposer = useFeedComposer(isFeedOpen);
  const widthStyle = useAnimatedTabsWidth(listWidth, windowWidth, isFeedOpen);

  // A narrow window has no pane: its content opens as a screen, but not over a page covering the tabs.
  useFocusEffect(
    useCallback(() => {
      if (isWide) return;
      const { chatId, page, joinPreview, clear } = useWidePaneStore.getState();
      clear();
      if (chatId) router.push({ pathname: '/chats/[chatId]', params: { chatId } });
      else if (page) router.push(`/profile/${page}`);
      else if (joinPreview) router.push({ pathname: '/group/join', params: joinPreview });
    }, [isWide]),
  );

  const paneWidth = useWidePaneWidth();
  const isPaneUsed = useWidePaneStore(({ chatId, page, joinPreview }) =>
    Boolean(chatId ?? page ?? joinPreview),
  );
  const isPaneAlone = isWide && isPaneUsed && !isFeedOpen && paneWidth === windowWidth;
  const barHeight = useTabBarHeight();
  const { panel: hasComposerInPage } = useWideFeedGeometry();
  return (
    <View style={styles.row}>
      <Animated.View
        style={[
          isWide ? [styles.navigation, widthStyle, isPaneAlone && styles.covered] : styles.fullWidth,
          PLAIN_TABS.includes(openTab) && styles.plain,
        ]}
      >
        <MainTabs />
        {isWide && isFeedOpen && hasComposerInPage ? null : <FeedPlusButton barHeight={barHeight} />}
        <DesktopUpdateBar bottom={barHeight} />
        {hasComposer ? <FeedComposerLayer /> : null}
      </Animated.View>
      {isWide ? (
        <View style={styles.pane} ref={coveredRef(isFeedOpen)} aria-hidden={isFeedOpen}>
          <View style={[styles.paneContent, { width: paneWidth }]}>
            <CoverableArea isCovered={isFeedOpen}>
              <WideChatPane />
            </CoverableArea>
          </View>
        </View>
      ) : null}
    </View>
  );
}

/** Returns whether the composer is rendered. With unsaved content it stays after the feed was left. */
function useFeedComposer(isFeedOpen: boolean): boolean {
  const [isRendered, setRendered] = useState(isFeedOpen);
  const hasUnsavedContent = useHasUnsavedScreen();
  const isNeeded = isFeedOpen || (isRendered && hasUnsavedContent);
  if (isNeeded !== isRendered) setRendered(isNeeded);
  return isNeeded;
}

/** In wide windows it covers the feed's column, below the header. */
function FeedComposerLayer() {
  const styles = useStyles();
  const isWide = useWideLayout();
  const { top } = useSafeAreaInsets();
  const { columnLeft: left, columnWidth: width } = useWideFeedGeometry();
  const column = { top: top + CHAT_CHROME_HEADER_HEIGHT, right: undefined, left, width };
  return (
    <View style={[styles.layer, isWide && column]}>
      <FeedComposer atTop={isWide} />
    </View>
  );
}

/** Returns the open tab, also while something covers the tabs, such as a profile card. */
function useOpenTab(): string {
  const path = usePathname();
  const [tab, setTab] = useState(path);
  if (path !== tab && TAB_PATHS.includes(path)) setTab(path);
  return tab;
}

/** Animates the width of the tabs: that of the chat list, or of the whole window for the feed. */
function useAnimatedTabsWidth(listWidth: number, windowWidth: number, isFullWidth: boolean) {
  const progress = useSharedValue(isFullWidth ? 1 : 0);
  useEffect(() => {
    progress.set(withTiming(isFullWidth ? 1 : 0, WIDTH_ANIMATION));
  }, [isFullWidth, progress]);
  return useAnimatedStyle(() => ({ width: listWidth + (windowWidth - listWidth) * progress.get() }));
}

function MainTabs() {
  const styles = useStyles();
  const isChatListFocused = usePathname() === '/chats';
  const isWide = useWideLayout();
  const listWidth = useWideChatListWidth();
  const { width: windowWidth } = useWindowDimensions();
  // Screens keep their width while the region around them is resized.
  const scene = (width: number) => [styles.scene, isWide && { width }];
  return (
    <Tabs
      tabBar={(props) => <TabBar {...props} />}
      screenOptions={{ headerShown: false, sceneStyle: scene(listWidth) }}
      screenLayout={renderScreenBoundary}
    >
      <Tabs.Screen
        name="chats"
        options={{ title: 'Kestrup' }}
        listeners={{ tabPress: () => isChatListFocused && returnToFallbackSpace() }}
      />
      <Tabs.Screen name="contacts" options={{ title: 'Контакты' }} />
      <Tabs.Screen name="feed" options={{ title: 'Лента', sceneStyle: scene(windowWidth) }} />
      <Tabs.Screen name="calls" options={{ title: 'Звонки' }} />
      <Tabs.Screen name="profile" options={{ title: 'Профиль' }} />
    </Tabs>
  );
}

/**
 * Handles a second tap on the chats tab. While the list's search is open, the tap closes the search instead.
 */
function returnToFallbackSpace() {
  if (chatsSearchOpen.current) return;
  const { spaces, activeSpaceId, setActiveSpace } = useSpacesStore.getState();
  const fallback = resolveFallbackSpaceId(spaces);
  if (activeSpaceId !== fallback) setActiveSpace(fallback);
}

const useStyles = makeStyles((colors) => ({
  row: { flex: 1, flexDirection: 'row', backgroundColor: colors.surface },
  fullWidth: { flex: 1 },
  navigation: { flexShrink: 0, zIndex: 1, borderRightWidth: 1, borderRightColor: colors.border },
  covered: { display: 'none' },
  plain: { backgroundColor: colors.background }, // visible beside the rounded corners of the tab bar
  pane: { flex: 1, overflow: 'hidden' },
  paneContent: { position: 'absolute', top: 0, right: 0, bottom: 0 },
  layer: { ...StyleSheet.absoluteFill, pointerEvents: 'box-none' },
  scene: { backgroundColor: colors.background },
}));
