import { useState } from 'react';
import { FlatList, Text } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { ChatListItem } from '@/features/chat-list/chat-row';
import { openChatScreen, openOrDraftDirectChat } from '@/features/navigation/open-chat';
import { HandleRow } from '@/features/people/handle-row';
import { useDebouncedUserSearch } from '@/features/people/use-debounced-user-search';
import { getReadinessText } from '@/model/people';
import { normalizeSearchQuery } from '@/model/search-query';
import { nonGlobalSpaceId } from '@/model/spaces';
import type { UserSummary } from '@/model/types/people';
import { useContactsStore } from '@/store/contacts-store';
import { useConversationListStore } from '@/store/conversation-list-store';
import { ErrorLine } from '@/ui/error-line';
import { ListNotice } from '@/ui/list-notice';
import { SEARCHABLE_LIST_PROPS } from '@/ui/list-search-field';
import { makeStyles } from '@/ui/theme/make-styles';
import { UserListItem } from '@/ui/user-row';
import { EntryCard, type EntryCardProps } from '../card/entry-card';
import { createSearchRows, type SearchRow } from './search-rows';
import { useVisibleItems } from './use-feed';

interface FeedSearchResultsProps extends Pick<EntryCardProps, 'onPickReaction' | 'wide'> {
  query: string;
  /** Space whose feed is shown; null for all spaces. */
  spaceId: string | null;
  topInset: number;
  /** Called once a chat or a profile has opened. Until then, the results stay and show errors. */
  onOpened(): void;
}

export function FeedSearchResults({ query, spaceId, topInset, onOpened, ...card }: FeedSearchResultsProps) {
  const styles = useStyles();
  const { bottom } = useSafeAreaInsets();
  const chats = useConversationListStore((state) => state.conversations);
  const contacts = useContactsStore((state) => state.contacts);
  const searchSpace = nonGlobalSpaceId({ spaceId });
  const directory = useDebouncedUserSearch(query, { spaceId: searchSpace ?? undefined });
  const [error, setError] = useState<string | null>(null);
  const items = useVisibleItems(spaceId);
  const rows = createSearchRows({ query, spaceId, items, chats, contacts, directory });

  const open = async (opening: Promise<void>) => {
    setError(null);
    try {
      await opening;
      onOpened();
    } catch {
      setError('Не удалось открыть чат');
    }
  };
  const openPerson = (user: UserSummary) => {
    if (user.messagingReady) return open(openOrDraftDirectChat(user.id, searchSpace, { from: 'feed' }));
    const reason = getReadinessText(user.readinessReason ?? '');
    setError(reason || 'Этот пользователь пока недоступен для сообщений');
  };
  return (
    <FlatList
      style={styles.list}
      data={rows}
      keyExtractor={({ key }) => key}
      renderItem={({ item }) => (
        <Row
          row={item}
          card={card}
          onOpenChat={(chatId) => void open(openChatScreen(chatId, { from: 'feed' }))}
          onOpenPerson={(user) => void openPerson(user)}
          onOpenProfile={onOpened}
        />
      )}
      contentContainerStyle={{ paddingTop: topInset, paddingBottom: bottom + 24 }}
      {...SEARCHABLE_LIST_PROPS}
      ListHeaderComponent={error ? <ErrorLine text={error} style={styles.error} /> : undefined}
      ListEmptyComponent={
        <ListNotice>
          {normalizeSearchQuery(query) ? 'Ваш поиск не дал результатов' : 'Введите имя, чат или контакт'}
        </ListNotice>
      }
    />
  );
}

interface RowProps {
  row: SearchRow;
  card: Omit<EntryCardProps, 'item'>;
  onOpenChat(chatId: string): void;
  onOpenPerson(user: UserSummary): void;
  onOpenProfile(): void;
}

function Row({ row, card, onOpenChat, onOpenPerson, onOpenProfile }: RowProps) {
  const styles = useStyles();
  switch (row.kind) {
    case 'handle':
      return <HandleRow handle={row.handle} onOpened={onOpenProfile} />;
    case 'entry':
      return <EntryCard item={row.item} {...card} />;
    case 'header':
      return (
        <Text style={styles.header} accessibilityRole="header">
          {row.label}
        </Text>
      );
    case 'chat':
      return (
        <ChatListItem conversation={row.chat} onPress={({ conversationId }) => onOpenChat(conversationId)} />
      );
    case 'person':
      return (
        <UserListItem
          user={row.user}
          contactAlias={row.alias}
          showHandle
          onPress={() => onOpenPerson(row.user)}
        />
      );
    case 'loading':
    case 'error':
      return <ListNotice status={row.kind} style={styles.status} />;
  }
}

const useStyles = makeStyles((colors) => ({
  list: { flex: 1, backgroundColor: colors.background },
  error: { paddingHorizontal: 16, paddingVertical: 10, textAlign: 'center' },
  header: {
    paddingHorizontal: 16,
    paddingTop: 16,
    paddingBottom: 6,
    color: colors.textSecondary,
    fontSize: 12,
    lineHeight: 16,
    fontWeight: '600',
    textTransform: 'uppercase',
  },
  status: { paddingVertical: 16 },
}));
