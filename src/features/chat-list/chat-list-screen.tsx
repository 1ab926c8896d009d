import { useIsFocused } from 'expo-router';
import { useEffect, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import Animated, { FadeIn, FadeOut } from 'react-native-reanimated';
import { ProfileReminderBanners } from '@/features/auth/profile-reminder-banners';
import { ChatRowMenuLayer } from '@/features/chat-actions/chat-row-menu';
import { useChatRowMenu } from '@/features/chat-actions/use-chat-row-menu';
import { AudioChatsStrip } from '@/features/media/playback/audio-strips';
import type { LocalConversationRecord } from '@/storage/types';
import { ConnectionBanner } from '@/ui/connection-banner';
import { CoverableArea } from '@/ui/cover';
import { inertRef } from '@/ui/inert-ref';
import { ScrollAwayHeaderArea, useScrollAwayHeader } from '@/ui/scroll-away-header';
import { makeStyles } from '@/ui/theme/make-styles';
import { useWideLayout, useWidePaneStore } from '@/ui/wide-layout';
import { ArchivedChatsScreen } from './archived-chats-screen';
import { BotChoiceMenu, isBotOfAnotherSpace } from './bot-choice-menu';
import { ChatsHeader } from './chats-header';
import { ChatsHeaderMenu } from './chats-header-menu';
import { openChatFromList } from './open-chat-from-list';
import { SearchResults } from './search/search-results';
import { SearchField, useChatsSearch, useCloseSearchOnBack } from './search/use-chats-search';
import { SecretChatsScreen } from './secret-chats-screen';
import { SpaceLists, useSpaceCarousel } from './space-lists';
import { SpaceSwitcherChips } from './space-switcher-chips';
import { useRefreshChats } from './use-refresh-chats';

const FADE_MS = 180;

type Chat = LocalConversationRecord;

/** The chats of the active space. In wide windows, folders open on top of them. */
export function ChatListScreen() {
  const styles = useStyles();
  const isWide = useWideLayout();
  const folder = useWidePaneStore((state) => state.listFolder);
  useEffect(() => {
    if (!isWide && folder) useWidePaneStore.getState().setListFolder(null);
  }, [isWide, folder]);
  const isCovered = isWide && folder !== null;
  return (
    <View style={styles.screen}>
      <View style={styles.screen} ref={inertRef(isCovered)} aria-hidden={isCovered}>
        <CoverableArea isCovered={isCovered}>
          <ChatListColumn />
        </CoverableArea>
      </View>
      {isWide && folder ? (
        <View style={styles.cover}>
          {folder === 'archived' ? <ArchivedChatsScreen embedded /> : <SecretChatsScreen embedded />}
        </View>
      ) : null}
    </View>
  );
}

function ChatListColumn() {
  const styles = useStyles();
  const isWide = useWideLayout();
  const isFocused = useIsFocused();
  const isChatPaneOpen = useWidePaneStore((state) => state.chatId !== null) && isWide;
  const header = useScrollAwayHeader();
  const search = useChatsSearch(header);
  const rowMenu = useChatRowMenu();
  const [menuOpen, setMenuOpen] = useState(false);
  const [botChat, setBotChat] = useState<Chat | null>(null);
  const carousel = useSpaceCarousel(isFocused, header);
  useRefreshChats();
  useCloseSearchOnBack(isFocused, search);

  const openChat = (chat: Chat, messageId?: string) => {
    search.clearAndBlur();
    openChatFromList(chat.conversationId, isWide, messageId);
  };
  return (
    <View style={styles.screen} onLayout={({ nativeEvent }) => carousel.setWidth(nativeEvent.layout.width)}>
      <ChatsHeader
        showSearch={header.collapsed && !search.isOpen}
        onSearch={search.focusSoon}
        onOpenMenu={() => setMenuOpen(true)}
      />
      {header.collapsed ? null : <ConnectionBanner />}
      <ScrollAwayHeaderArea
        header={header}
        search={<SearchField search={search} />}
        sticky={
          search.isOpen ? null : (
            <>
              {/* Here it does not move the chats of a scrolled list. */}
              {header.collapsed ? <ConnectionBanner /> : null}
              <SpaceSwitcherChips position={carousel.position} />
              <ProfileReminderBanners />
              {/* An open chat shows the audio player itself. */}
              {isChatPaneOpen ? null : <AudioChatsStrip />}
            </>
          )
        }
      >
        {search.isOpen ? (
          <Animated.View
            style={styles.screen}
            entering={FadeIn.duration(FADE_MS)}
            exiting={FadeOut.duration(FADE_MS)}
          >
            <SearchResults
              query={search.query}
              tab={search.tab}
              onChooseTab={search.chooseTab}
              width={carousel.width}
              topInset={header.height}
              onOpenChat={(chat, messageId) =>
                !messageId && isBotOfAnotherSpace(chat) ? setBotChat(chat) : openChat(chat, messageId)
              }
              onOpenPerson={search.openPerson}
              onLongPressRow={(chat, pageY) =>
                isBotOfAnotherSpace(chat) ? setBotChat(chat) : rowMenu.open(chat, pageY)
              }
              onUsernameOpened={search.clearAndBlur}
              onJoined={search.close}
              onHiddenChatsRevealed={search.onHiddenChatsRevealed}
            />
          </Animated.View>
        ) : (
          <SpaceLists
            carousel={carousel}
            header={header}
            onOpenChat={openChat}
            onLongPressRow={rowMenu.open}
          />
        )}
      </ScrollAwayHeaderArea>
      <ChatRowMenuLayer menu={rowMenu} folder="main" />
      {botChat ? (
        <BotChoiceMenu
          chat={botChat}
          onClose={() => setBotChat(null)}
          onOpenHere={search.clearAndBlur}
          onOpenChat={openChat}
        />
      ) : null}
      {menuOpen ? <ChatsHeaderMenu onClose={() => setMenuOpen(false)} /> : null}
    </View>
  );
}

const useStyles = makeStyles((colors) => ({
  screen: { flex: 1, backgroundColor: colors.surface },
  cover: StyleSheet.absoluteFill,
}));
