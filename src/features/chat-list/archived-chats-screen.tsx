import { useRef, useState } from 'react';
import { type FlatList, View } from 'react-native';
import Animated from 'react-native-reanimated';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { ChatRowMenuLayer } from '@/features/chat-actions/chat-row-menu';
import { matchesChatName } from '@/messaging/chat-texts';
import { appAlert } from '@/store/alert-store';
import { useContactsStore } from '@/store/contacts-store';
import { listArchivedChats, useConversationListStore } from '@/store/conversation-list-store';
import { ActionMenu } from '@/ui/action-menu';
import { BottomNavScrim } from '@/ui/bottom-sheet';
import { ListNotice } from '@/ui/list-notice';
import { ListSearchField, SEARCHABLE_LIST_PROPS, useSearchFieldFocus } from '@/ui/list-search-field';
import { LoadingPlaceholder } from '@/ui/loading-placeholder';
import { HeaderButton, PhoneScreenHeader } from '@/ui/screen-header';
import { ScrollAwayHeaderArea, useScrollAwayHeader } from '@/ui/scroll-away-header';
import { makeStyles } from '@/ui/theme/make-styles';
import { ChatListItem, createGetItemLayout } from './chat-row';
import { Separator } from './space-chat-list';
import { useFolder } from './use-folder';

const HELP = [
  'В архив можно убрать чат, к которому вы редко возвращаетесь: зажмите его в списке и выберите «Архивировать чат».',
  'Чат остаётся в архиве, даже когда в нём появляются новые сообщения, — он не мешает в основном списке. Писать в нём, читать и отвечать можно как обычно.',
  'Вернуть чат — зажмите его здесь и выберите «Разархивировать».',
].join('\n\n');

const refreshArchive = () => useConversationListStore.getState().refreshArchivedCount(/* force */ true);

export function ArchivedChatsScreen({ embedded = false }: { embedded?: boolean }) {
  const styles = useStyles();
  const { top } = useSafeAreaInsets();
  const unread = useConversationListStore((state) => state.archivedUnreadBySpace);
  const folder = useFolder({
    embedded,
    listChats: listArchivedChats,
    refresh: refreshArchive,
    version: unread,
  });
  const [helpOpen, setHelpOpen] = useState(false);
  const header = useScrollAwayHeader();
  const { ref, focusSoon } = useSearchFieldFocus();
  const list = useRef<FlatList>(null);
  const [query, setQuery] = useState('');
  const startSearch = () => {
    list.current?.scrollToOffset({ offset: 0, animated: true });
    header.reset();
    focusSoon();
  };
  return (
    <View style={styles.screen}>
      <PhoneScreenHeader
        title="Архивированные чаты"
        onBack={folder.close}
        right={
          <>
            {header.collapsed && !query ? (
              <HeaderButton icon="search" label="Поиск" onPress={startSearch} />
            ) : null}
            <HeaderButton icon="more-vertical" label="Меню" onPress={() => setHelpOpen(true)} />
          </>
        }
      />
      {folder.failed ? (
        <ListNotice>Не удалось загрузить архив</ListNotice>
      ) : !folder.chats ? (
        <LoadingPlaceholder style={styles.loading} />
      ) : folder.chats.length === 0 ? (
        <ListNotice>Архив пуст</ListNotice>
      ) : (
        <ScrollAwayHeaderArea
          header={header}
          search={
            <ListSearchField
              ref={ref}
              value={query}
              onChangeText={setQuery}
              placeholder="Поиск в архиве"
              onClear={() => setQuery('')}
            />
          }
        >
          <ArchivedChatList folder={folder} query={query} header={header} list={list} />
        </ScrollAwayHeaderArea>
      )}
      <BottomNavScrim />
      <ChatRowMenuLayer menu={folder.menu} folder="archived" />
      {helpOpen ? (
        <ActionMenu
          onClose={() => setHelpOpen(false)}
          topOffset={top + 64}
          rightOffset={12}
          items={[
            {
              icon: 'help-circle',
              label: 'Как это работает?',
              onPress: () => appAlert('Архив', HELP),
            },
          ]}
        />
      ) : null}
    </View>
  );
}

interface ArchivedChatListProps {
  folder: ReturnType<typeof useFolder>;
  query: string;
  header: ReturnType<typeof useScrollAwayHeader>;
  list: React.RefObject<FlatList | null>;
}

function ArchivedChatList({ folder, query, header, list }: ArchivedChatListProps) {
  const { bottom } = useSafeAreaInsets();
  const contacts = useContactsStore((state) => state.contactsById);
  return (
    <Animated.FlatList
      ref={list as never}
      data={(folder.chats ?? []).filter((chat) =>
        matchesChatName(chat, contacts[chat.participantId ?? '']?.displayAlias, query),
      )}
      keyExtractor={(chat) => chat.conversationId}
      renderItem={({ item }) => (
        <ChatListItem
          conversation={item}
          selected={item.conversationId === folder.selectedChatId}
          onPress={folder.openChat}
          onLongPress={folder.menu.open}
        />
      )}
      getItemLayout={createGetItemLayout(header.height)}
      ItemSeparatorComponent={Separator}
      ListEmptyComponent={<ListNotice>Ничего не нашли</ListNotice>}
      contentContainerStyle={{ paddingTop: header.height, paddingBottom: bottom }}
      {...SEARCHABLE_LIST_PROPS}
      onScroll={header.scrollHandler}
      scrollEventThrottle={16}
    />
  );
}

const useStyles = makeStyles((colors) => ({
  screen: { flex: 1, backgroundColor: colors.surface },
  loading: { paddingVertical: 48 },
}));
