import { useState } from 'react';
import { FlatList } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { foldForSearch } from '@/model/graphemes';
import type { LocalConversationRecord } from '@/storage/types';
import { useChatsInStableOrder } from '@/store/stable-chat-order';
import { ListNotice } from '@/ui/list-notice';
import { ListSearchField, SEARCHABLE_LIST_PROPS } from '@/ui/list-search-field';
import { SettingsRow } from '@/ui/settings-row';
import { Sheet } from '@/ui/sheet';
import { isAssistantEligible, useChatTitle } from './assistant-chats';

interface ChatPickerProps {
  visible: boolean;
  /** Ids of chats that are not offered. */
  exclude: readonly string[];
  onClose(): void;
  onPick(chat: LocalConversationRecord): void;
}

export function ChatPicker({ visible, onClose, ...list }: ChatPickerProps) {
  return (
    <Sheet size="tall" visible={visible} title="Выберите чат" onClosed={onClose}>
      <ChatList {...list} />
    </Sheet>
  );
}

function ChatList({ exclude, onPick }: Pick<ChatPickerProps, 'exclude' | 'onPick'>) {
  const { bottom } = useSafeAreaInsets();
  const chats = useChatsInStableOrder();
  const chatTitle = useChatTitle();
  const [query, setQuery] = useState('');
  const normalizedQuery = foldForSearch(query.trim());
  const matchingChats = chats.filter(
    (chat) =>
      isAssistantEligible(chat) &&
      !exclude.includes(chat.conversationId) &&
      foldForSearch(chatTitle(chat)).includes(normalizedQuery),
  );
  return (
    <>
      <ListSearchField value={query} onChangeText={setQuery} placeholder="Поиск" raised />
      <FlatList
        style={{ flex: 1 }}
        contentContainerStyle={{ paddingBottom: bottom + 12 }}
        data={matchingChats}
        keyExtractor={({ conversationId }) => conversationId}
        {...SEARCHABLE_LIST_PROPS}
        ListEmptyComponent={
          <ListNotice>{normalizedQuery ? 'Ничего не найдено' : 'Нет подходящих чатов'}</ListNotice>
        }
        renderItem={({ item }) => (
          <SettingsRow
            icon={item.type === 'group' ? 'users' : 'user'}
            iconBackground={null}
            title={chatTitle(item)}
            onPress={() => onPick(item)}
          />
        )}
      />
    </>
  );
}
