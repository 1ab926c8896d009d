import { router, useFocusEffect, usePathname } from 'expo-router';
import { Tabs } from 'expo-router/js-tabs';
import { useCallback } from 'react';
import { View } from 'react-native';
import { isBuilt } from '@/core/not-built';
import { chatsSearchOpen } from '@/features/chat-list/chats-search-open';
import { DesktopUpdateBar } from '@/features/updates/desktop-update-bar';
import { resolveFallbackSpaceId, useSpacesStore } from '@/store/spaces-store';
import { makeStyles } from '@/ui/theme/make-styles';
import { useWideChatListWidth, useWideLayout, useWidePaneStore } from '@/ui/wide-layout';
import { loneScreen } from './lone-screen';
import { TabBar, useTabBarHeight } from './tab-bar';
import { WideChatPane } from './wide-chat-pane';

/** The main screens under one tab bar; on wide windows beside the pane of the open chat. */
export function TabsLayout() {
  const styles = useStyles();
  const wide = useWideLayout();
  const listWidth = useWideChatListWidth();

  // A narrow window has no pane: the chat in it goes on as a screen of its own, but not over a page that lies above.
  useFocusEffect(
    useCallback(() => {
      if (wide) return;
      const { chatId, clear } = useWidePaneStore.getState();
      clear();
      if (chatId) router.push({ pathname: '/chats/[chatId]', params: { chatId } });
    }, [wide]),
  );

  const barHeight = useTabBarHeight();
  return (
    <View style={styles.row}>
      <View style={wide ? [styles.navigation, { width: listWidth }] : styles.whole}>
        <MainTabs />
        <DesktopUpdateBar bottom={barHeight} />
      </View>
      {wide ? (
        <View style={styles.pane}>
          <WideChatPane />
        </View>
      ) : null}
    </View>
  );
}

function MainTabs() {
  const styles = useStyles();
  const chatsFocused = usePathname() === '/chats';
  return (
    <Tabs
      tabBar={(props) => <TabBar {...props} />}
      screenOptions={{ headerShown: false, sceneStyle: styles.scene }}
      screenLayout={loneScreen}
    >
      <Tabs.Screen
        name="chats"
        options={{ title: 'Kestrup' }}
        listeners={{ tabPress: () => chatsFocused && returnToFallbackSpace() }}
      />
      <Tabs.Screen name="contacts" options={{ title: 'Контакты' }} />
      <Tabs.Screen name="feed" options={{ title: 'Лента', hidden: !isBuilt('feed') }} />
      <Tabs.Screen name="calls" options={{ title: 'Звонки', hidden: !isBuilt('calls') }} />
      <Tabs.Screen name="profile" options={{ title: 'Профиль' }} />
    </Tabs>
  );
}

/** A second press on the chats tab; while the list's search is open the press closes that instead. */
function returnToFallbackSpace() {
  if (chatsSearchOpen.current) return;
  const { spaces, activeSpaceId, setActiveSpace } = useSpacesStore.getState();
  const fallback = resolveFallbackSpaceId(spaces);
  if (activeSpaceId !== fallback) setActiveSpace(fallback);
}

const useStyles = makeStyles((colors) => ({
  row: { flex: 1, flexDirection: 'row', backgroundColor: colors.surface },
  whole: { flex: 1 },
  navigation: { flexShrink: 0, zIndex: 1, borderRightWidth: 1, borderRightColor: colors.border },
  pane: { flex: 1, overflow: 'hidden' },
  scene: { backgroundColor: colors.background },
}));
