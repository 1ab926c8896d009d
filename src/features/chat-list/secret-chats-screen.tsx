import { useIsFocused } from 'expo-router';
import { useEffect, useEffectEvent } from 'react';
import { FlatList, Text, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { ChatRowMenuLayer } from '@/features/chat-actions/chat-row-menu';
import { listLocalSecretConversations } from '@/storage/conversations';
import { useConversationListStore } from '@/store/conversation-list-store';
import { useHiddenChatsStore } from '@/store/hidden-chats-store';
import { BottomNavScrim } from '@/ui/bottom-sheet';
import { HeaderButton, PhoneScreenHeader } from '@/ui/screen-header';
import { makeStyles } from '@/ui/theme/make-styles';
import { ChatListItem } from './chat-row';
import { Separator } from './space-chat-list';
import { useFolder } from './use-folder';

const HINT = 'Без уведомлений. Папка снова скроется при закрытии приложения или через 10 минут без действий.';
const EMPTY = 'Здесь пусто. Чтобы скрыть чат, зажмите его в списке и выберите «В скрытые чаты».';

/** The folder of hidden chats, available only while it is revealed. */
export function SecretChatsScreen({ embedded = false }: { embedded?: boolean }) {
  const styles = useStyles();
  const { bottom } = useSafeAreaInsets();
  const { revealed, hide } = useHiddenChatsStore();
  const unread = useConversationListStore((state) => state.secretUnreadBySpace);
  const folder = useFolder({ embedded, listChats: listLocalSecretConversations, version: unread });
  const close = useEffectEvent(folder.close);
  // Waits while a chat is open on top: going back would close that chat instead.
  const isFocused = useIsFocused();
  useEffect(() => {
    if (!revealed && isFocused) close();
  }, [revealed, isFocused]);
  if (!revealed) return <View style={styles.screen} />;

  return (
    <View style={styles.screen}>
      <PhoneScreenHeader
        title="Скрытые чаты"
        onBack={folder.close}
        right={<HeaderButton icon="lock" label="Скрыть папку" onPress={hide} />}
      />
      <FlatList
        data={folder.chats ?? []}
        keyExtractor={(chat) => chat.conversationId}
        renderItem={({ item }) => (
          <ChatListItem
            conversation={item}
            selected={item.conversationId === folder.selectedChatId}
            onPress={folder.openChat}
            onLongPress={folder.menu.open}
          />
        )}
        ItemSeparatorComponent={Separator}
        ListHeaderComponent={
          <Text style={styles.hint}>
            {folder.failed ? 'Не удалось загрузить скрытые чаты' : folder.chats?.length === 0 ? EMPTY : HINT}
          </Text>
        }
        contentContainerStyle={{ paddingBottom: bottom }}
      />
      <BottomNavScrim />
      <ChatRowMenuLayer menu={folder.menu} folder="secret" />
    </View>
  );
}

const useStyles = makeStyles((colors) => ({
  screen: { flex: 1, backgroundColor: colors.surface },
  hint: { padding: 16, color: colors.textSecondary, fontSize: 14, lineHeight: 20, textAlign: 'center' },
}));
